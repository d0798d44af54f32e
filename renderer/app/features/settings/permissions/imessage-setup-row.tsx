/** @unbuilt Only holds the place of text sync. */

export function ImessageSetupRow(_props: { id: string }) {
  return null
}
