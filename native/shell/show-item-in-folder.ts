import { spawnWatched } from './spawn-watched.ts'

/** macOS: opens the folder that holds an item in Finder, with the item selected. The path is absolute. */
export async function showItemInFolder(path: string): Promise<void> {
  const failure = await spawnWatched('/usr/bin/open', ['-R', path]).ended
  if (failure) throw new Error(`Finder could not show the item (${failure})`)
}
