import { useEffect, useState } from 'react'

const COPIED_MARK_MS = 1200

/** Whether a button shows its check mark, and the function that makes it do so for a moment. */
export function useJustCopied(): [isJustCopied: boolean, markCopied: () => void] {
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (copies === 0) return undefined
    const timer = setTimeout(() => setCopies(0), COPIED_MARK_MS)
    return () => clearTimeout(timer)
  }, [copies])
  return [copies > 0, () => setCopies((count) => count + 1)]
}
