import { KeysAhead } from '#packages/ui/index.ts'

/** The panel of a field opens a moment after the field is chosen, and its user types at once. */
export const valueKeys = new KeysAhead('Filter value')
