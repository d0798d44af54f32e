import { useEffect, useState } from 'react'

const DEBOUNCE_MS = 300

/** A search text with the one to ask the backend for, which follows when the typing pauses or the field is emptied. */
export function useDebouncedSearch(initial = '') {
  const [search, setSearch] = useState(initial)
  const [debouncedSearch, setDebouncedSearch] = useState(initial)
  if (!search && debouncedSearch) setDebouncedSearch('')
  useEffect(() => {
    const timer = setTimeout(() => setDebouncedSearch(search), DEBOUNCE_MS)
    return () => clearTimeout(timer)
  }, [search])
  // What was found is for an earlier text.
  const isBehind = search !== debouncedSearch
  return { search, setSearch, debouncedSearch, isBehind }
}
