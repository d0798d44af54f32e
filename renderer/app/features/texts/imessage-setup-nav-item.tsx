/** @unbuilt Only holds the place of text sync. */

interface ImessageSetupNavItemProps {
  onNavigate?: (() => void) | undefined
}

/** Leads from the sidebar to the setup of the text sync until that is done. */
export function ImessageSetupNavItem(_props: ImessageSetupNavItemProps) {
  return null
}
