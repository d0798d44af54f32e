import { useEffect } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { dismissToast, toast } from '#packages/ui/index.ts'
import type { MeetingApp } from '#shared/speakers/speaker-identification.ts'
import { allowSpeakerNamesAccess, dismissSpeakerNamesPrompt, useSpeakerNamesPromptStore } from './speaker-names-prompt-store.ts'

const PROMPT_TOAST_ID = 'speaker-names-accessibility-prompt'
const PROMPT_DURATION_MS = 30_000

const TITLES: Record<MeetingApp, string> = {
  zoom: translate('desktop:speakerNamesPrompt.titleZoom', 'Show speaker names from Zoom?'),
  teams: translate('desktop:speakerNamesPrompt.titleTeams', 'Show speaker names from Teams?'),
  meet: translate('desktop:speakerNamesPrompt.titleMeet', 'Show speaker names from Google Meet?')
}

/** Asks for the permission that speakers' names need, when the main process wants it. */
export function useSpeakerNamesPrompt(): void {
  useEffect(() => {
    const { settings } = window.desktopBridge
    const show = ({ app }: { app: MeetingApp }) => {
      useSpeakerNamesPromptStore.getState().setVisible(true)
      toast({
        id: PROMPT_TOAST_ID,
        title: TITLES[app],
        description: translate('desktop:speakerNamesPrompt.description', 'Allow Accessibility access to see who’s speaking.'),
        duration: PROMPT_DURATION_MS,
        action: { label: translate('desktop:speakerNamesPrompt.allow', 'Allow access'), onClick: allowSpeakerNamesAccess },
        onDismiss: dismissSpeakerNamesPrompt
      })
    }
    const hide = () => {
      useSpeakerNamesPromptStore.getState().setVisible(false)
      dismissToast(PROMPT_TOAST_ID)
    }

    const stopShowing = settings.onSpeakerNamesPrompt(show)
    const stopHiding = settings.onSpeakerNamesPromptHide(hide)
    return () => {
      stopShowing()
      stopHiding()
      hide()
    }
  }, [])
}
