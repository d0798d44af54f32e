import { useNavigate } from '@tanstack/react-router'
import { useEffect } from 'react'
import { isTextField } from '#packages/ui/index.ts'
import { detach } from '../../base/error-reporting/detach.ts'

const DISMISSIBLE_LAYERS = ['alertdialog', 'dialog', 'listbox', 'menu'].map((role) => `[role="${role}"]`)
const DISMISSIBLE_LAYER_SELECTOR = DISMISSIBLE_LAYERS.join(', ')
const OPEN_DISMISSIBLE_LAYER_SELECTOR = DISMISSIBLE_LAYERS.map((layer) => `${layer}[data-state="open"]`).join(', ')
const EXPANDED_DOCK_SELECTOR = '[data-testid="dock-shell"][data-state="expanded"]'

/** On a meeting's page Escape leads home. It listens last of all, so whatever Escape closes has the key first. */
export function useMeetingEscape(isMeeting: boolean): void {
  const navigate = useNavigate()
  useEffect(() => {
    if (!isMeeting) return
    const leave = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || shouldIgnoreMeetingEscape(event)) return
      event.preventDefault()
      detach(navigate({ to: '/events' }), 'open the home page')
    }
    window.addEventListener('keydown', leave)
    return () => window.removeEventListener('keydown', leave)
  }, [isMeeting, navigate])
}

/** Whether Escape is meant for something else: a text, or a layer over the page. */
export function shouldIgnoreMeetingEscape(event: KeyboardEvent): boolean {
  return (
    event.defaultPrevented ||
    isTextField(event.target) ||
    (event.target instanceof Element && event.target.closest(DISMISSIBLE_LAYER_SELECTOR) !== null) ||
    document.querySelector(`${OPEN_DISMISSIBLE_LAYER_SELECTOR}, ${EXPANDED_DOCK_SELECTOR}`) !== null
  )
}
