/*
 * What floats over what, from the lowest layer to the highest. A menu or tooltip can be opened from inside a dialog, so it
 * stands above.
 */

export const DESKTOP_DOCK_LAYER_CLASS = 'z-30'
/** Panels that cover the window from an edge, such as the sidebar overlay. */
export const SHEET_LAYER_CLASS = 'z-40'
export const DIALOG_LAYER_CLASS = 'z-50'
/** Menus, popovers, selects and tooltips. */
export const PORTALLED_OVERLAY_LAYER_CLASS = 'z-60'
export const INTERNAL_DIAGNOSTICS_LAYER_CLASS = 'z-70'
