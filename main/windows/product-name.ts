/** The word in the labels of tray, dock and jump list, in every build. Dialogs and tooltips have the build's own name. */
export const PRODUCT_NAME = 'Kiroa'
