/** The one border around the controls of a condition, with a rule between them. */
export const CELLS_FRAME =
  'flex h-8 min-w-0 items-stretch divide-x overflow-hidden rounded-control border border-input-border-default shadow-xs focus-within:border-focus'

/** A control inside that frame. */
export const CELL_CONTROL =
  'h-7.5 min-h-0 rounded-none border-0 bg-transparent px-2 py-0 text-table-cell font-normal shadow-none [&:is(button)]:hover:bg-toggle-hover [&:is(button)]:focus-visible:bg-toggle-hover'
