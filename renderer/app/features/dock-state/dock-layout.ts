/* The dock's measures, which the chat lines up with. */

export const DOCK_PANEL_HEIGHT = 340
/**
 * For what lies around the dock and the page: lets a note be written on under the open transcript, and stay in its place under the chat.
 * That is a row higher, for which only a small window has no room.
 */
export const ROOM_FOR_PANEL_CLASS =
  'has-[[data-dock-mode][data-state=expanded]]:[--covered-below:340px] [@media(min-height:640px)]:has-[[data-dock-mode][data-state=expanded]]:[--covered-below:368px]'
export const DOCK_FOOTER_GAP_PX = 12
/** How far the panel's content slides as the panel opens. */
export const DOCK_PANEL_COLLAPSE_Y_PX = 24
export const DOCK_MAX_WIDTH_CLASS = 'max-w-3xl'
export const DOCK_CONTROL_HEIGHT_CLASS = 'h-12'
export const DOCK_CONTROL_MIN_HEIGHT_CLASS = 'min-h-12'
export const DOCK_CONTROL_RADIUS_CLASS = 'rounded-3xl'
