/*
 * Checks the floor and circle rules on sources given as text. No file has to exist, since only the
 * paths and the import names count.
 */
import { expect, it } from 'vitest'
import { findFaults, importsOf } from './floors.mjs'

const faultsOf = (files: Record<string, string>) => findFaults(Object.entries(files).flatMap(([file, source]) => importsOf(file, source)))

// For example, `base` is floor 0 and `features` floor 1, so the first row is one fault. In the
// last row `packages` lies outside both rooms, has no floor and gives none.
it.each([
  ['renderer/app/base/time/wait.ts', "import { a } from '../../features/notes/a.ts'", 1],
  ['renderer/app/features/notes/a.ts', "import type { B } from '../../window/frame/b.ts'", 1],
  ['main/core/log/logger.ts', "await import('../../capture/a.ts')", 1],
  ['main/capture/a.ts', "export { b } from '#main/start-up/b.ts'", 1],
  ['main/start-up/b.ts', "import '../capture/a.ts'\nimport '../core/detach.ts'", 0],
  ['renderer/app/base/time/wait.ts', "import { cn } from '#packages/ui/index.ts'", 0]
])('%s with %s has %i faults', (file, source, count) => {
  expect(faultsOf({ [file]: source })).toHaveLength(count)
})

it('lets features and services use one another in one direction only', () => {
  const chain = {
    'renderer/app/features/home/a.ts': "import '../notes/b.ts'\nimport '../dock/c.ts'",
    'renderer/app/features/notes/b.ts': "import '../dock/c.ts'\nimport './own.ts'"
  }
  // Home reaches dock both directly and through notes, which is no circle, and an import within
  // notes doesn't count.
  expect(faultsOf(chain)).toEqual([])
  // Dock to home closes the circle.
  expect(faultsOf({ ...chain, 'renderer/app/features/dock/d.ts': "import '../home/e.ts'" })).toEqual([expect.stringContaining('circle')])
  expect(faultsOf({ 'main/media/a.ts': "import '../texts/b.ts'", 'main/texts/b.ts': "import '../media/a.ts'" })).toHaveLength(1)
})
