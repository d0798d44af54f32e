/** @unbuilt Only holds the place of the note's further controls. Each takes its editor from the editor context. */

/** The grip beside a block, with its menu. */
export const DragContextMenu = () => null
/** The formatting actions, in a `SelectionToolbar`. */
export const FloatingFormattingToolbar = () => null
/** The card that opens or edits a link. */
export const LinkHoverPopover = () => null
/** A table's handles, selection overlay and extend buttons, which go into the two containers of `TableBlockView`. */
export const TableControls = () => null
/** The toolbar of narrow windows, drawn into the page's body. */
export const MobileToolbar = () => null
