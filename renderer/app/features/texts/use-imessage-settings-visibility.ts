/** @unbuilt Only holds the place of text sync. */

/** Whether the settings of the text sync show, and whether that is settled. */
export function useImessageSettingsVisibility(): { isVisible: boolean; isResolved: boolean } {
  return { isVisible: false, isResolved: true }
}
