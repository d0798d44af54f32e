import { create } from 'zustand'
import { detach } from '../../base/error-reporting/detach.ts'

interface SpeakerNamesPromptState {
  visible: boolean
  setVisible(visible: boolean): void
}

/** Whether the user is being asked for the access that speakers' names need. */
export const useSpeakerNamesPromptStore = create<SpeakerNamesPromptState>((set) => ({
  visible: false,
  setVisible: (visible) => set({ visible })
}))

/** Has the system ask the user. The prompt stays until the main process withdraws it. */
export function allowSpeakerNamesAccess(): void {
  detach(window.desktopBridge.settings.requestAccessibilityPermission(), 'ask for Accessibility access')
}

/** The user has said no, which makes the main process ask less often. */
export function dismissSpeakerNamesPrompt(): void {
  useSpeakerNamesPromptStore.getState().setVisible(false)
  detach(window.desktopBridge.settings.dismissSpeakerNamesPrompt(), 'dismiss the prompt for speaker names')
}
