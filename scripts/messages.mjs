import { installNpmPackages } from './npm-packages.mjs'

// Plays Messages for the macOS edition: makes a sample file, and lets a text arrive in it.
installNpmPackages()
const esbuild = await import('esbuild')
const outfile = 'dist/play-messages.js'
await esbuild.build({
  entryPoints: ['native/messages/test-support/play-messages.ts'],
  outfile,
  bundle: true,
  packages: 'external',
  platform: 'node',
  format: 'esm'
})
await import(new URL(`../${outfile}`, import.meta.url).href)
