/*
 * Runs the build script and settles only once it has finished.
 */
import { build } from '../../scripts/build.mjs'

export default async function buildOnceForAllFiles(): Promise<void> {
  await build()
}
