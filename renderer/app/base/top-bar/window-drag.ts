/** Class of what moves a window without a title bar when it is dragged. */
export const DRAG = '[app-region:drag]'
/** Class of controls within such a region. */
export const NO_DRAG = '[app-region:no-drag]'
