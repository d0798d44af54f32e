import { startBackend } from './start-backend.ts'

// The development backend as a program of its own; with "reset" it puts its first data back and ends.
const dataFolder = process.env.KIROA_BACKEND_DATA || '.backend-data'
const reset = process.argv.includes('reset')

try {
  // A reset serves nobody, so it needs no certain port.
  const port = reset ? 0 : Number(process.env.KIROA_BACKEND_PORT || 4810)
  const backend = await startBackend({ port, dataFolder, reset })
  if (reset) {
    await backend.close()
    console.log('The development backend has its first data again.')
  } else {
    console.log(`Development backend: ${backend.origin}`)
    for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void backend.close())
  }
} catch (error) {
  console.error(error instanceof Error ? error.message : error)
  process.exitCode = 1
}
