import type { Size } from './geometry.ts'

/** A window among those of other programs, which no page can see or change. */
export interface WindowFrame {
  /** The colour stands where the page has not drawn yet. */
  show(color: string): Promise<void>
  hide(): Promise<void>
  /** Brings the window to the user, whether it was behind others or minimised. */
  activate(): Promise<void>
  /** Whether the user has just turned to the window, which was minimised. False where that cannot be told. */
  isBroughtUp(): Promise<boolean>
  /** Whether no other window lies over any of it. False where that cannot be told. */
  isUncovered(): Promise<boolean>
  /** Has the taskbar draw the user's eye to the window, until it is told to stop. */
  flash(isOn: boolean): Promise<void>
  /** The sizes between which the user can choose. The same one twice fixes the window. */
  setSizeLimits(limits: SizeLimits): Promise<void>
  /** Makes a new window a dialog, over its parent if it has one and not in the taskbar. Comes before it is shown. */
  makeDialog(parent: WindowFrame | undefined): Promise<void>
}

export interface SizeLimits {
  min?: Size
  max?: Size
}
