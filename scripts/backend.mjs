import { installNpmPackages } from './npm-packages.mjs'

// Runs the development backend alone. With "reset" it only puts its first data back.
installNpmPackages()
const { build } = await import('./build.mjs')
await build()
await import(new URL('../dist/backend/main.js', import.meta.url).href)
