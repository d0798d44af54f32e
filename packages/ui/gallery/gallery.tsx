/// <reference types="vite/client" />
import { useEffect, useState, type ComponentType } from 'react'
import { cn, Toaster, TooltipProvider } from '../index.ts'

/** By file. Each is a section: its default export shows one family of components in all their states. */
export type Families = Record<string, { default: ComponentType }>

/**
 * Vite resolves the pattern at build time, so it has to stay a literal. With `eager` the modules
 * are imported at once, and their default exports can be read during render without waiting for a
 * promise.
 */
const kitFamilies: Families = import.meta.glob<Families[string]>('./families/*.tsx', { eager: true })

/** The kit in both schemes. `?dark` opens the page in the dark one, `?family=button` shows that family alone. */
export function Gallery({ moreFamilies }: { moreFamilies: Families }) {
  // The kit's families come first; a file of `moreFamilies` under the same path replaces the
  // kit's. The name is the path without folders and extension: `./families/pickers.tsx` becomes
  // `pickers`. It serves as React key and as filter, so file names have to differ across both
  // sets.
  const families = Object.entries({ ...kitFamilies, ...moreFamilies }).map(([file, { default: Family }]) => ({
    name: file.replace(/^.*\/|\.tsx$/g, ''),
    Family
  }))
  // Parsed at every render, but only the first result counts, as `useState` ignores later initial
  // values. Clicks don't change the address.
  const wanted = new URLSearchParams(location.search)
  // Only the presence of the parameter matters: `?dark=false` is dark, too.
  const [isDark, setIsDark] = useState(wanted.has('dark'))
  // Null, when the parameter is missing, stands for all families. A name that matches none leaves
  // the main area empty.
  const [family, setFamily] = useState(wanted.get('family'))
  useEffect(() => {
    // The second argument sets the class instead of flipping it, so running the effect twice does
    // no harm.
    document.documentElement.classList.toggle('dark', isDark)
  }, [isDark])

  return (
    <TooltipProvider delayDuration={300} disableFocusOpen>
      <div className="grid min-h-screen grid-cols-[12rem_minmax(0,1fr)]">
        <nav className="sticky top-0 flex h-screen flex-col gap-0.5 overflow-y-auto border-r bg-navigation p-3">
          <NavigationEntry isCurrent={family === null} onClick={() => setFamily(null)} name="Everything" />
          {families.map(({ name }) => (
            <NavigationEntry key={name} isCurrent={family === name} onClick={() => setFamily(name)} name={name} />
          ))}
          <button type="button" className="mt-auto px-2 py-1 text-left text-x-small text-secondary" onClick={() => setIsDark(!isDark)}>
            {isDark ? 'Light scheme' : 'Dark scheme'}
          </button>
        </nav>
        <main className="max-w-5xl px-10 py-8">
          {families
            .filter(({ name }) => family === null || family === name)
            .map(({ name, Family }) => (
              <article key={name} className="mb-12">
                <h2 className="capitalize border-b pb-3 text-x-large font-medium">{name}</h2>
                <Family />
              </article>
            ))}
        </main>
      </div>
      <Toaster />
    </TooltipProvider>
  )
}

function NavigationEntry({ name, isCurrent, onClick }: { name: string; isCurrent: boolean; onClick: () => void }) {
  return (
    <button
      type="button"
      aria-current={isCurrent}
      className={cn(
        'rounded-control px-2 py-1 text-left text-table-cell capitalize hover:bg-toggle-hover',
        isCurrent && 'bg-toggle-selected font-medium'
      )}
      onClick={onClick}
    >
      {name}
    </button>
  )
}
