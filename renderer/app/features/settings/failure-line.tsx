/** What went wrong, where something did. */
export function FailureLine({ text }: { text: string | undefined }) {
  return (
    text && (
      <p role="alert" className="mt-1 text-caption text-error">
        {text}
      </p>
    )
  )
}
