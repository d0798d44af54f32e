import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import { createServer as createSocketServer, type AddressInfo, type Server as SocketServer } from 'node:net'
import { networkInterfaces } from 'node:os'
import { getRequestListener } from '@hono/node-server'
import { createApp } from './app.ts'
import type { BackendParts } from './backend-parts.ts'
import { isOwnUser } from './http/is-own-user.ts'
import { makeParts } from './make-parts.ts'
import { renderAllViews } from './notes/view-content.ts'
import { answerUpgrades } from './realtime/answer-upgrades.ts'
import { Records } from './storage/records.ts'
import { claimFolder, emptyFolder } from './storage/sole-use.ts'
import { seedTeam } from './team/seed-team.ts'

export interface BackendOptions {
  /** 0 takes any free port. */
  port?: number
  /** Without it nothing outlives the backend. */
  dataFolder?: string
  /** Begins anew with the team's first data. */
  reset?: boolean
  /** How long a recorded meeting stays in each of the stages that lead to its summary. */
  analysisStageMs?: number
}

/** A running backend, with its parts for tests to look at and to change. */
export interface Backend extends BackendParts {
  origin: string
  close(): Promise<void>
}

/** Starts the development backend, for this machine and this user only. */
export async function startBackend({ port = 0, ...options }: BackendOptions = {}): Promise<Backend> {
  if (options.dataFolder) await claimFolder(options.dataFolder)
  const server = await listen(port)
  try {
    const origin = `http://localhost:${(server.address() as AddressInfo).port}`
    const opening = openParts(origin, options)
    const answering = opening.then((parts) => getRequestListener(createApp(parts).fetch))
    // Whoever asks before the data are open waits for them. A request answers its own failures.
    server.on('request', (request, response) => void answering.then((answer) => answer(request, response)).catch(() => response.destroy()))
    await listenOnIpv6(server)
    const [parts] = await Promise.all([opening, answering])
    const closeRooms = answerUpgrades(server, parts)
    const close = async () => {
      parts.analysis.stop()
      parts.missingBots.stop()
      parts.deviceSessions.stop()
      parts.insightAgents.stop()
      parts.chatRooms.stopAll()
      closeRooms()
      renderAllViews(parts.records)
      await parts.gateway.close()
      await stopListening(server)
      await parts.recordings.close()
      await parts.records.saved()
    }
    return { ...parts, origin, close }
  } catch (error) {
    await stopListening(server)
    throw error
  }
}

async function openParts(origin: string, { dataFolder, reset = false, analysisStageMs = 500 }: BackendOptions): Promise<BackendParts> {
  if (dataFolder && reset) await emptyFolder(dataFolder)
  const records = await Records.open(dataFolder)
  seedTeam(records)
  await records.saved()
  return makeParts(records, { origin, dataFolder, analysisStageMs })
}

async function listen(port: number): Promise<Server> {
  // Only the client ends an idle connection. On a busy machine it would send into one that was just closed here, and fail.
  const server = createServer({ keepAliveTimeout: 0 })
  server.on('connection', (socket) => isOwnUser(socket) || socket.destroy())
  await take(server, port, '127.0.0.1')
  return server
}

/** "localhost" is two addresses. Whoever else listened on the other one would be sent what is meant for this backend. */
async function listenOnIpv6(server: Server): Promise<void> {
  const hasIpv6 = Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ address }) => address === '::1'))
  if (!hasIpv6) return
  const other = createSocketServer({ allowHalfOpen: true, noDelay: true }, (socket) => server.emit('connection', socket))
  server.once('close', () => other.close())
  await take(other, (server.address() as AddressInfo).port, '::1')
}

async function take(server: SocketServer, port: number, host: string): Promise<void> {
  server.listen(port, host)
  try {
    await once(server, 'listening')
  } catch (error) {
    const isTaken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE'
    if (!isTaken) throw error
    throw new Error(`Port ${port} is taken. KIROA_BACKEND_PORT gives this backend another.`)
  }
}

async function stopListening(server: Server): Promise<void> {
  const closed = once(server, 'close')
  server.close()
  server.closeAllConnections()
  await closed
}
