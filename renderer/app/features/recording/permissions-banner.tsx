/** @unbuilt Only holds the place of the recording. */

/** Says which permissions a recording lacks. */
export function PermissionsBanner() {
  return null
}
