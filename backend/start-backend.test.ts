/*
 * Runs real backends and checks them from outside, mostly over HTTP, and from inside through the
 * records and services that they expose. The tests cover sign-in, identity, stored data over
 * restarts and kills, the reporting services, feature flags, and who may connect at all. Backends
 * started through the local helper are collected in a shared list and closed after each test.
 * Tests about restarts deliberately leave the first backend open while a second one opens the same
 * folder.
 */
import { execFile, spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { appendFileSync, chmodSync, mkdtempSync, readFileSync, statSync, symlinkSync } from 'node:fs'
import { get, type IncomingMessage } from 'node:http'
import { connect, createServer } from 'node:net'
import { networkInterfaces, tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { gzipSync } from 'node:zlib'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { startBackend, type Backend, type BackendOptions } from './start-backend.ts'
import { maySudo } from './test-support/may-sudo.ts'

/**
 * The backends of the current test that still have to be closed.
 */
const running: Backend[] = []

/**
 * Registers a backend only once it has started; one that is started directly has to be closed by
 * its test.
 */
async function start(options?: BackendOptions): Promise<Backend> {
  const backend = await startBackend(options)
  running.push(backend)
  return backend
}

afterEach(async () => {
  // Taking the entries out with splice empties the list, so the next test doesn't close the same
  // backends again.
  for (const backend of running.splice(0)) await backend.close()
})

/**
 * Headers passed in come last and can replace the content type. Callers that need PATCH spread the
 * result and override the method.
 */
const post = (body: unknown, headers = {}): RequestInit => ({
  method: 'POST',
  headers: { 'content-type': 'application/json', ...headers },
  body: JSON.stringify(body)
})

it('signs a person in through the browser page, once for each link', async () => {
  const { origin, records } = await start()
  // The state decodes to s&">1, with characters that mean something in a query and in an HTML
  // attribute. It comes back intact only if both are escaped.
  const page = await (await fetch(`${origin}/desktop-auth?state=s%26%22%3E1&client=DESKTOP`)).text()
  // The links are read from raw HTML, so the escaped ampersands have to be turned back before the
  // address is parsed.
  const links = [...page.matchAll(/value="(kiroa-desktop:[^"]+)"/g)].map(([, link]) => new URL(link!.replaceAll('&amp;', '&')))
  expect(links).toHaveLength(records.of('user').all().length)
  expect(links[1]?.searchParams.get('state')).toBe('s&">1')

  // Uses the second person, who isn't the one checked at first, so a mix-up with the default would
  // show.
  const unseal = () => fetch(`${origin}/api/auth/desktop-token-unseal`, post({ sealed: links[1]?.searchParams.get('sealed') }))
  const session = await (await unseal()).json()
  const user = records.of('user').all()[1]
  expect(session).toEqual({ token: expect.any(String), user_id: user?.id, organization_id: expect.any(String), user_email: user?.email })
  const outcome = await fetch(`${origin}/desktop-auth/outcome?${links[1]?.searchParams.toString()}`)
  expect(await outcome.json()).toEqual({ isSignedIn: true })
  // The token was used up by the first call, and a used one is answered like an expired one.
  const second = await unseal()
  expect([second.status, await second.json()]).toEqual([401, { error: expect.stringContaining('expired') }])
})

it('answers only requests that carry a token with the ids it was issued for', async () => {
  const { origin, signIns, records } = await start()
  const [mara, tomas] = records.of('user').all()
  const { token, organization_id } = signIns.signIn(mara!.id)!
  const headers = {
    authorization: `Bearer ${token}`,
    'x-client-type': 'desktop',
    'x-kiroa-user-id': mara!.id,
    'x-kiroa-org-id': organization_id
  }
  // Starts from headers that are accepted and replaces single ones, so each status below comes
  // from that one change.
  const ask = async (changed: Record<string, string>) =>
    (await fetch(`${origin}/api/desktop-bff/session`, { headers: { ...headers, ...changed } })).status

  expect(await ask({})).toBe(200)
  // An empty header counts as no authentication, while the next line has the right form with an
  // unknown token. Both give 401, for different reasons.
  expect(await ask({ authorization: '' })).toBe(401)
  expect(await ask({ authorization: 'Bearer of-nobody' })).toBe(401)
  expect(await ask({ 'x-kiroa-user-id': tomas!.id })).toBe(403)
  // The email may be left out, as the first request shows, but a wrong one is refused.
  expect(await ask({ 'x-kiroa-user-email': tomas!.email })).toBe(403)
  expect(await ask({ 'x-client-type': '' })).toBe(400)

  const session = `${origin}/api/desktop-bff/transcription-session`
  expect(await (await fetch(session, post({ profile: 'desktop_meeting' }, headers))).json()).toMatchObject({ success: true })
  // Sent without the sign-in headers, to see the refusal in the JSON form of this route, with its
  // code.
  const refusal = await (await fetch(session, post({ profile: 'desktop_meeting' }))).json()
  expect(refusal).toMatchObject({ success: false, code: 'missing_authentication' })
})

it('keeps its data over a restart and forgets them when it is told to', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'kiroa-backend-'))
  const first = await start({ dataFolder })
  const [mara] = first.records.of('user').all()
  const session = first.signIns.signIn(mara!.id)!
  const headers = {
    authorization: `Bearer ${session.token}`,
    'x-client-type': 'desktop',
    'x-kiroa-user-id': session.user_id,
    'x-kiroa-org-id': session.organization_id
  }
  const change = post({ desktop: { meeting: { detect_meetings: false } } }, headers)
  const changed = await fetch(`${first.origin}/api/desktop-bff/api/v1/users/user_preference`, { ...change, method: 'PATCH' })
  expect(changed.status).toBe(200)
  // Not closed: what was answered has to be there after a kill too.

  const again = await start({ dataFolder })
  // Uses the token that the first backend issued, so this also shows that sign-ins outlast a
  // restart.
  const read = async ({ origin }: Backend) =>
    await (await fetch(`${origin}/api/desktop-bff/api/v1/users/user_preference/desktop`, { headers })).json()
  expect(await read(again)).toEqual({ desktop: { meeting: { detect_meetings: false } } })

  // After the reset the preference is gone, but the users equal those of the first start.
  const anew = await start({ dataFolder, reset: true })
  expect(anew.records.of('desktop_preferences').all()).toEqual([])
  expect(anew.records.of('user').all()).toEqual(first.records.of('user').all())
})

it('leaves data alone on which another program’s backend runs, whatever its port', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'kiroa-backend-'))
  const { records } = await start({ dataFolder })
  records.of('tracker').put({ id: 'kept', name: 'Kept', phrases: [] })
  // Waits until the record is written, since the file itself is read at the end.
  await records.saved()
  // Gives the next import a module state of its own, which knows nothing of the backend above, as
  // in another program.
  vi.resetModules()
  const another = await import('./start-backend.ts')
  const link = `${dataFolder}-link`
  // The link is a second name for the same folder, so comparing paths as text wouldn't be enough
  // to refuse it.
  symlinkSync(dataFolder, link)
  for (const name of [dataFolder, link])
    await expect(another.startBackend({ dataFolder: name, reset: true })).rejects.toThrow('End it first')
  // The refused starts asked for a reset, so the surviving record shows that they were turned away
  // before deleting anything.
  expect(readFileSync(join(dataFolder, 'records.jsonl'), 'utf8')).toContain('Kept')
})

it('hears what the app reports, in each form that its clients send', async () => {
  const { origin, received } = await start()
  const event = (name: string) => ({ event: name, properties: { path: '/' } })
  const send = (path: string, body: string | Uint8Array | URLSearchParams) => fetch(`${origin}${path}`, { method: 'POST', body })
  // An object with a batch, then a packed array, then base64 in a form field, then bare base64.
  // The order of the names below shows that each was understood.
  await send('/e/', JSON.stringify({ api_key: 'k', batch: [event('plain')] }))
  await send('/e/?compression=gzip-js', gzipSync(JSON.stringify([event('packed')])))
  const encoded = Buffer.from(JSON.stringify(event('closing'))).toString('base64')
  await send('/i/v0/e/?compression=base64', new URLSearchParams({ data: encoded }))
  await send('/i/v0/e/?compression=base64', encoded)
  expect(received.events.map(({ event }) => event)).toEqual(['plain', 'packed', 'closing', 'closing'])

  await send('/api/v2/logs?dd-api-key=x', '[{"message":"one"},{"message":"two"}]')
  expect(received.logs).toHaveLength(2)
  // Of the three lines only the last is a report: the first has an event_id but neither message
  // nor exception, and the second has no event_id.
  await send('/api/1/envelope/', gzipSync('{"event_id":"a","sent_at":"now"}\n{"type":"event"}\n{"event_id":"a","message":"Broken"}\n'))
  expect(received.errorReports).toEqual([{ event_id: 'a', message: 'Broken' }])
  // Twenty million spaces pack into little but exceed the limit of 16 * 1024 * 1024 = 16,777,216
  // bytes when unpacked, which gives 422.
  expect((await send('/api/v2/logs', gzipSync(`[${' '.repeat(20_000_000)}]`))).status).toBe(422)
})

it('has feature flags that can be set, by tests and over HTTP', async () => {
  const { origin, featureFlags } = await start()
  const flags = async () =>
    ((await (await fetch(`${origin}/flags/?v=2`, post({ token: 't' }))).json()) as { flags: Record<string, unknown> }).flags
  // One flag is set directly and the other over HTTP; both have to appear in the answer that the
  // analytics client gets.
  featureFlags.set({ 'desktop-preferences-sync-voct2026': false })
  // A payload counts as switched on, and the client receives it as JSON text inside the metadata.
  const change = post({ 'desktop-speaker-identification-meet-ax-voct2026': { payload: { version: 2 } } })
  expect((await fetch(`${origin}/development/feature-flags`, { ...change, method: 'PATCH' })).status).toBe(200)
  expect(await flags()).toMatchObject({
    'desktop-preferences-sync-voct2026': { enabled: false },
    'desktop-speaker-identification-meet-ax-voct2026': { enabled: true, metadata: { payload: '{"version":2}' } }
  })
})

it('takes up after a kill in the middle of a write and of a summary', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'kiroa-backend-'))
  // With stages of a minute the summary can't finish before the second backend takes over.
  const first = await start({ dataFolder, analysisStageMs: 60_000 })
  const [meeting] = first.records.of('meeting').all()
  first.analysis.begin(meeting!.id)
  await first.records.saved()
  // Imitates a write that was cut off: the line ends in the middle of a JSON string.
  appendFileSync(join(dataFolder, 'records.jsonl'), '\n["meeting","broken-off",{"id":"bro')

  const again = await start({ dataFolder, analysisStageMs: 0 })
  // An equal count means that the broken line was skipped without adding a meeting or losing the
  // others.
  expect(again.records.of('meeting').all()).toHaveLength(first.records.of('meeting').all().length)
  // The summary is finished in the background after the start, so the status has to be polled.
  await expect.poll(() => again.records.of('meeting').get(meeting!.id)?.meeting_status).toBe('completed')
})

it('answers who asks while it still opens its data', async () => {
  // Started and closed only to learn a free port, so that requests can be sent there before the
  // next start has finished.
  const { origin, close } = await startBackend()
  await close()
  const starting = start({ port: Number(new URL(origin).port), dataFolder: mkdtempSync(join(tmpdir(), 'kiroa-backend-')) })
  let answer: Response | undefined
  // Tries again for as long as the connection fails; the first answer of whatever status ends the
  // loop.
  while (!answer) answer = await fetch(`${origin}/desktop-auth`).catch(() => undefined)
  // The address lacks state and client, so 400 is the sign-in page's own answer.
  expect(answer.status).toBe(400)
  // Lets the start finish, so that the backend is registered and closed after the test.
  await starting
})

it.each(['*:a', '//[', '/parties/transcription/%', '/parties/notes/%'])('outlives a request for a WebSocket at %s', async (path) => {
  const { origin } = await start()
  // A bare socket sends these paths exactly as written, which a client that parses addresses first
  // might refuse or change.
  const socket = connect(Number(new URL(origin).port), '127.0.0.1')
  socket.write(`GET ${path} HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`)
  expect(String(await once(socket, 'data'))).toMatch(/^HTTP\/1.1 4/)
  socket.destroy()
})

/** The command that runs a script as somebody else. */
const byAnotherUser = (script: string) => ['sudo', ['-n', '-u', 'nobody', process.execPath, '-e', script]] as const

it.runIf(maySudo)('serves no other user of this computer, and keeps its data from them', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'kiroa-backend-'))
  // Opens the folder to others beforehand, so that the check of its mode shows that starting the
  // backend closes it.
  chmodSync(dataFolder, 0o755)
  const { origin } = await start({ dataFolder })
  // The mask 0o077 covers all rights of the group and of others; none may be left.
  expect(statSync(dataFolder).mode & 0o077).toBe(0)
  // Covers each loopback address, and IPv6 ones need brackets within a URL.
  const hosts = networkInterfaces().lo!.map(({ address, family }) => (family === 'IPv6' ? `[${address}]` : address))
  const address = (host: string) => `${origin.replace('localhost', host)}/desktop-auth?state=s&client=DESKTOP`
  // Settles with the status or the error code and never rejects, so the script prints one result
  // for each address.
  const open = (host: string) =>
    `new Promise((settle) => http.get('${address(host)}', (answer) => settle(answer.resume().statusCode)).on('error', ({ code }) => settle(code)))`
  const script = `Promise.all([${hosts.map(open).join(', ')}]).then((found) => console.log(...found))`
  // Runs in the root folder, because the other user may have no access to the current one.
  const visit = async (program: string, args: readonly string[]) => (await promisify(execFile)(program, args, { cwd: '/' })).stdout.trim()
  // The same script runs as the own user too. Its 200s show that the resets come from who is
  // asking, not from the script or the addresses.
  expect(await Promise.all([visit(process.execPath, ['-e', script]), visit(...byAnotherUser(script))])).toEqual([
    hosts.map(() => 200).join(' '),
    hosts.map(() => 'ECONNRESET').join(' ')
  ])
})

it.runIf(maySudo)('serves its user also while another one holds the same port', async () => {
  const { origin } = await start()
  const connecting = `const held = net.connect({ port: ${new URL(origin).port}, host: '127.0.0.1', localAddress: '127.0.0.2', allowHalfOpen: true })`
  // Nobody may end another user's process, so it ends with its input.
  const script = `${connecting}.resume().on('end', () => console.log(held.localPort)); process.stdin.resume().on('end', () => process.exit())`
  const other = spawn(...byAnotherUser(script), { cwd: '/' })
  onTestFinished(() => void other.stdin.end())
  const localPort = Number(await once(other.stdout, 'data'))
  const request = get(`${origin}/desktop-auth?state=s&client=DESKTOP`, { family: 4, localAddress: '127.0.0.1', localPort, agent: false })
  const [response] = (await once(request, 'response')) as [IncomingMessage]
  expect(response.resume().statusCode).toBe(200)
})

it.runIf(process.platform === 'linux')('starts although somebody holds a name made from its folder', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'kiroa-backend-'))
  // The first 32 hex digits of the folder's SHA-256 hash, after a fixed prefix.
  const name = `kiroa-backend-${createHash('sha256').update(dataFolder).digest('hex').slice(0, 32)}`
  // The leading zero byte makes this a Linux abstract socket name, which exists without a file and
  // so isn't protected by the rights of a folder.
  const holder = createServer().listen(`\0${name}`)
  onTestFinished(() => void holder.close())
  // The name has to be taken before the backend starts, or the test would prove nothing.
  await once(holder, 'listening')
  const { origin } = await start({ dataFolder })
  expect((await fetch(`${origin}/desktop-auth?state=s&client=DESKTOP`)).status).toBe(200)
})

it('serves nobody who calls this machine by another name', async () => {
  const { origin } = await start()
  // The connection still goes to this machine; only the Host header names another one, and that
  // alone has to lead to 403.
  const request = get(`${origin}/desktop-auth?state=s&client=DESKTOP`, { headers: { host: 'evil.example' } })
  const [response] = (await once(request, 'response')) as [IncomingMessage]
  expect(response.resume().statusCode).toBe(403)
})
