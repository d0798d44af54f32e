/*
 * Remembers recently applied colours in localStorage. Each component that calls the hook holds its
 * own copy in state, read once when it mounts.
 */
import { useState } from 'react'
import type { ColorOption } from './color-tables.ts'

export interface RecentColor extends ColorOption {
  type: 'text' | 'highlight'
}

const STORAGE_KEY = 'editorRecentlyUsedColors'

const isRecentColor = (entry: Partial<RecentColor> | null) =>
  (entry?.type === 'text' || entry?.type === 'highlight') && typeof entry.value === 'string'

/**
 * Unreadable JSON, or JSON that is no array, gives an empty list.
 */
function loadColors(): RecentColor[] {
  try {
    return (JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]') as RecentColor[]).filter(isRecentColor)
  } catch (error) {
    console.error('Failed to load stored colors:', error)
    return []
  }
}

/** The colours that were last applied on this machine, the newest first. */
export function useRecentColors(maxColors = 3) {
  const [colors, setColors] = useState(loadColors)

  function addRecentColor(added: RecentColor) {
    // Adding B to A, B, C gives B, A, C. The same value under the other type counts as a different
    // colour.
    const next = [added, ...colors.filter(({ type, value }) => type !== added.type || value !== added.value)].slice(0, maxColors)
    setColors(next)
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify(next))
    } catch (error) {
      console.error('Failed to store colors:', error)
    }
  }

  return { recentColors: colors.slice(0, maxColors), addRecentColor }
}
