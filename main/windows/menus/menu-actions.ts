import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { detach } from '../../core/detach.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'
import { showMainWindow } from '../../core/main-window/main-window.ts'
import { askForNotes } from '../ask-for-notes.ts'
import { tellMainPage } from '../tell-main-page.ts'
import { checkForUpdatesInteractively } from '../updates/interactive-check.ts'

// What more than one of the menus offers. Each brings the main window to the front first.

export function openSettings(): void {
  detach(tellMainPage(IPC_CHANNELS.SETTINGS_OPEN), 'open the settings')
}

export function startTranscription(): void {
  detach(askForNotes(IPC_CHANNELS.MENU_BAR_START_TRANSCRIPTION), 'start a transcription')
}

export function checkForUpdates(): void {
  detach(
    showMainWindow().then(() => checkForUpdatesInteractively(getMainWindow())),
    'check for updates'
  )
}
