/** @unbuilt Only holds the place of the note's further controls. Each takes its editor from the editor context. */

/** The grip beside a block, with its menu. */
export const DragContextMenu = () => null
/** The toolbar of narrow windows, drawn into the page's body. */
export const MobileToolbar = () => null
