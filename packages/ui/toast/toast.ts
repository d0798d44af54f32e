import type { CSSProperties, ReactNode } from 'react'
import { toast as presenter, type ExternalToast } from 'sonner'

export interface ToastOptions {
  /** A toast with the id of one on screen takes its place. */
  id?: string
  title?: string
  description?: ReactNode
  /** Takes the place of the variant's own icon. */
  icon?: ReactNode
  variant?: 'default' | 'destructive' | 'success' | 'warning'
  /** Milliseconds on screen; `Infinity` stays until it is dismissed. A destructive toast has a time of its own. */
  duration?: number
  /** A button that leaves the toast where it is. */
  action?: { label: string; onClick: () => void }
  /** A quieter button before it, which closes the toast. */
  cancel?: { label: string; onClick: () => void }
  closeButton?: boolean
  /** Told `false` when the toast goes by itself or its user closes it, after whichever of the next two fits. */
  onOpenChange?: (open: false) => void
  onDismiss?: () => void
  onAutoClose?: () => void
  style?: CSSProperties
  position?: ExternalToast['position']
}

const DEFAULT_DURATION_MS = 4_000
/** Whoever looked away for a moment should still learn what failed. */
const DESTRUCTIVE_DURATION_MS = 10_000

/**
 * How the presenter knows the toast of an id. It takes a moment to remove one, and what came meanwhile under the same name would go with
 * it. So the next gets a name of its own.
 */
const shown = new Map<string, string>()

/** Shows a toast and returns its id, also one that was not given. */
export function createToast({
  id,
  title = '',
  variant = 'default',
  duration = DEFAULT_DURATION_MS,
  action,
  closeButton = true,
  onOpenChange,
  onDismiss,
  onAutoClose,
  ...options
}: ToastOptions): string {
  const key = id || crypto.randomUUID()
  const name = shown.get(key) ?? crypto.randomUUID()
  shown.set(key, name)
  const leave = (tell?: () => void) => () => {
    if (shown.get(key) !== name) return
    shown.delete(key)
    tell?.()
    onOpenChange?.(false)
  }
  const toastOptions: ExternalToast = {
    ...options,
    id: name,
    duration,
    closeButton,
    onDismiss: leave(onDismiss),
    onAutoClose: leave(onAutoClose)
  }
  if (action) {
    toastOptions.action = {
      label: action.label,
      onClick: (event) => {
        event.preventDefault()
        action.onClick()
      }
    }
  }
  if (variant === 'destructive') presenter.error(title, { ...toastOptions, duration: DESTRUCTIVE_DURATION_MS })
  else if (variant === 'default') presenter(title, toastOptions)
  else presenter[variant](title, toastOptions)
  return key
}

/** Shows a short notice at the edge of the window. */
export function toast(options: ToastOptions): void {
  createToast(options)
}

/** Removes a toast, if it is still there. Its callbacks hear nothing of that. */
export function dismissToast(id: string): void {
  const name = shown.get(id)
  if (name === undefined) return
  shown.delete(id)
  presenter.dismiss(name)
}

/** The id for the one toast that a thing may have, such as a meeting. */
export function generateToastId(prefix: string, key: string): string {
  return `${prefix}:${key}`
}

const toasts = { toast }

/** The toast function for components. */
export function useToast(): { toast: typeof toast } {
  return toasts
}
