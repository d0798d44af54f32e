/** Gives the app the look that the user chose. There is one look so far. */
export function applyAppearancePreferences(): void {}

export function applyAppIcon(): void {}
