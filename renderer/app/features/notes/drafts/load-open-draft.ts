let loaded: typeof import('./open-draft.ts') | undefined

/**
 * Loads what makes a draft, which brings the library of its document along. Even of a loaded module, `import()` answers only after
 * frames and keys have had their turn, and keys typed right after "New note" would go nowhere.
 */
export async function loadOpenDraft() {
  return (loaded ??= await import('./open-draft.ts'))
}
