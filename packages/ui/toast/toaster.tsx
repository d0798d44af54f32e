import { CircleCheck, CircleX, TriangleAlert } from 'lucide-react'
import type { CSSProperties } from 'react'
import { Toaster as Presenter, type ToasterProps } from 'sonner'

const colors = {
  '--normal-bg': 'var(--background-primary)',
  '--normal-bg-hover': 'var(--toggle-hover)',
  '--normal-text': 'var(--text-primary)',
  '--normal-border': 'var(--border-default)',
  '--normal-border-hover': 'var(--border-default)',
  '--gray2': 'var(--toggle-hover)',
  '--gray5': 'var(--border-default)',
  '--border-radius': 'var(--radius-container)'
} as CSSProperties

/** Where the toasts show. A page mounts it once. */
export function Toaster({ style, toastOptions, ...props }: ToasterProps) {
  return (
    <Presenter
      style={{ ...colors, ...style }}
      icons={{
        success: <CircleCheck className="size-4 text-success" />,
        warning: <TriangleAlert className="size-4 text-warning" />,
        error: <CircleX className="size-4 text-error" />
      }}
      toastOptions={{
        ...toastOptions,
        // The presenter's own style sheet is stronger than a plain class name.
        classNames: {
          // Under the pointer it would keep the height of its first text, though that can change.
          toast: 'pointer-events-auto font-sans! shadow-lg! data-[expanded=true]:h-auto!',
          description: 'text-secondary!',
          actionButton: 'bg-button-default-default! text-inverse!',
          cancelButton: 'bg-tertiary! text-secondary!',
          ...toastOptions?.classNames
        }
      }}
      {...props}
    />
  )
}
