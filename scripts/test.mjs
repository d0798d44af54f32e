import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join, resolve } from 'node:path'
import { installNpmPackages } from './npm-packages.mjs'
import { installSystemPrograms } from './system-programs.mjs'

/**
 * What looks at the code without running it: all at once, and silent unless it finds something.
 * @type {Record<string, string>}
 */
const checks = {
  format: 'prettier --experimental-cli --check --cache --log-level warn .',
  lint: 'oxlint',
  floors: 'node scripts/check-floors.mjs',
  types: 'tsc -b',
  unused: 'knip --no-config-hints --no-progress',
  build: 'node scripts/build.mjs'
}

/**
 * What runs the code: one after the other, since some of it watches the clock, and none after a failure, so that its report comes last.
 * @type {Record<string, string>}
 */
const tests = {
  unit: 'vitest run',
  e2e: 'vitest run --config e2e/vitest.config.ts'
}

const [name, ...moreArguments] = process.argv.slice(2)
process.exitCode = (await (name ? testOne(name) : testEverything())) ? 0 : 1

async function testEverything() {
  if (!setUp({ toRunTests: true })) return false
  const results = await Promise.all(Object.entries(checks).map(check))
  for (const [name, command] of Object.entries(tests)) {
    console.log(`\n${name}`)
    const passed = await runTests(command)
    results.push({ name, passed })
    if (!passed) break
  }

  const failed = results.filter((result) => !result.passed).map((result) => result.name)
  const notRun = Object.keys({ ...checks, ...tests }).length - results.length
  console.log(`\nSteps: ${results.length - failed.length} passed, ${failed.length} failed, ${notRun} not run`)
  if (failed.length > 0) console.log(`Failed: ${failed.join(', ')}. One of them alone: npm test -- ${failed[0]}`)
  return failed.length === 0
}

/** @param {string} name */
async function testOne(name) {
  const command = checks[name] ?? tests[name]
  const isTest = name in tests
  if (!command) {
    console.error(`There is no "${name}" here, only: ${Object.keys({ ...checks, ...tests }).join(', ')}`)
    return false
  }
  if (!setUp({ toRunTests: isTest })) return false
  const wholeCommand = [command, ...moreArguments].join(' ')
  return isTest ? await runTests(wholeCommand) : (await run(wholeCommand, 'inherit')).passed
}

/** @param {{ toRunTests: boolean }} purpose */
function setUp({ toRunTests }) {
  installNpmPackages()
  const missing = toRunTests && installSystemPrograms(['app', 'virtual display', 'tests'])
  if (missing) console.error(missing)
  return !missing
}

/** @param {[name: string, command: string]} step */
async function check([name, command]) {
  const start = performance.now()
  const { passed, output } = await run(command, 'pipe')
  console.log(`${passed ? '✓' : '✗'} ${name} ${((performance.now() - start) / 1000).toFixed(1)} s`)
  if (!passed) console.log(output)
  return { name, passed }
}

/**
 * Gives the tests a temporary folder of their own. After a failure it stays, since the logs of the tested apps lie there.
 * @param {string} command
 */
async function runTests(command) {
  const folder = mkdtempSync(join(tmpdir(), 'kiroa-'))
  const { passed } = await run(command, 'inherit', { TMPDIR: folder })
  if (passed) rmSync(folder, { recursive: true, force: true })
  else console.log(`\nWhat the tests have left lies in ${folder}.`)
  return passed
}

/**
 * Runs a command, which may be a program of an npm package.
 * @param {string} command
 * @param {'inherit' | 'pipe'} output
 * @param {NodeJS.ProcessEnv} [environment]
 * @returns {Promise<{ passed: boolean, output: string }>}
 */
function run(command, output, environment) {
  const path = resolve('node_modules/.bin') + delimiter + process.env.PATH
  const child = spawn(command, { shell: true, stdio: ['ignore', output, output], env: { ...process.env, ...environment, PATH: path } })
  let text = ''
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', (data) => (text += data))
  return new Promise((resolve) => child.once('close', (code) => resolve({ passed: code === 0, output: text })))
}
