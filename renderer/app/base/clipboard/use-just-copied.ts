import { useEffect, useState } from 'react'

const COPIED_MARK_MS = 1200

/** Whether a button shows its check mark, and the function that makes it do so for a moment. */
export function useJustCopied(markMs = COPIED_MARK_MS): [isJustCopied: boolean, markCopied: () => void] {
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (copies === 0) return undefined
    const timer = setTimeout(() => setCopies(0), markMs)
    return () => clearTimeout(timer)
  }, [copies, markMs])
  return [copies > 0, () => setCopies((count) => count + 1)]
}
