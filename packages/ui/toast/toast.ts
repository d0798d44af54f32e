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
  /** Told `false` when the toast goes, after whichever of the next two fits. */
  onOpenChange?: (open: false) => void
  onDismiss?: () => void
  onAutoClose?: () => void
  style?: CSSProperties
  position?: ExternalToast['position']
}

const DEFAULT_DURATION_MS = 4_000
/** Whoever looked away for a moment should still learn what failed. */
const DESTRUCTIVE_DURATION_MS = 10_000

/** Shows a toast and returns the id by which the presenter knows it. */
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
}: ToastOptions): string | number {
  const toastOptions: ExternalToast = {
    ...options,
    duration,
    closeButton,
    onDismiss: () => {
      onDismiss?.()
      onOpenChange?.(false)
    },
    onAutoClose: () => {
      onAutoClose?.()
      onOpenChange?.(false)
    }
  }
  if (id) toastOptions.id = id
  if (action) {
    toastOptions.action = {
      label: action.label,
      onClick: (event) => {
        event.preventDefault()
        action.onClick()
      }
    }
  }
  switch (variant) {
    case 'destructive':
      return presenter.error(title, { ...toastOptions, duration: DESTRUCTIVE_DURATION_MS })
    case 'success':
      return presenter.success(title, toastOptions)
    case 'warning':
      return presenter.warning(title, toastOptions)
    case 'default':
      return presenter(title, toastOptions)
  }
}

/** Shows a short notice at the edge of the window. */
export function toast(options: ToastOptions): void {
  createToast(options)
}

/** Removes a toast, if it is still there. */
export function dismissToast(id: string): void {
  presenter.dismiss(id)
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
