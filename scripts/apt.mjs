import { spawnSync } from 'node:child_process'

/**
 * @typedef {object} Package
 * @property {string} name
 * @property {string} use what it does here, for the person who is asked to install it
 *
 * @typedef {object} Apt what the package manager of Debian and Ubuntu knows
 * @property {(names: string[]) => string[]} available those of the packages that it can get
 * @property {(packages: Package[]) => string | undefined} obstacle why these packages should not be installed beside what is here
 *
 * @typedef {object} Choice
 * @property {Package[]} packages can all be installed, and take nothing away
 * @property {Package[]} unknown apt has none of these names
 * @property {Package[]} unfit would take something away; their use says what
 */

const isRoot = process.getuid?.() === 0

/**
 * Chooses what to install, under the names that this system has for it.
 * @param {import('./system-programs.mjs').SystemProgram[]} missing
 * @param {Apt} apt
 * @returns {Choice}
 */
export function choosePackages(missing, { available, obstacle }) {
  const known = available(missing.flatMap(namesOf))
  /** @type {Package[]} */
  const found = []
  /** @type {Choice} */
  const choice = { packages: [], unknown: [], unfit: [] }
  for (const program of missing) {
    const { debianPackage, use } = program
    const name = namesOf(program).find((name) => known.includes(name))
    if (!name) choice.unknown.push({ name: debianPackage, use })
    else if (!found.some((one) => one.name === name)) found.push({ name, use })
  }

  // Nearly always one question is enough, and each takes a second.
  if (found.length === 0 || !obstacle(found)) return { ...choice, packages: found }
  for (const one of found) {
    const inTheWay = obstacle([...choice.packages, one])
    if (inTheWay) choice.unfit.push({ ...one, use: `${one.use}, but ${inTheWay}` })
    else choice.packages.push(one)
  }
  return choice
}

/** @param {import('./system-programs.mjs').SystemProgram} program */
function namesOf({ debianPackage, ubuntuPackage }) {
  return ubuntuPackage ? [debianPackage, ubuntuPackage] : [debianPackage]
}

/** @type {Apt} */
export const apt = {
  available(names) {
    const { output } = run(`apt-cache policy ${names.join(' ')}`)
    return [...output.matchAll(/^(\S+):\n.*\n +Candidate: (?!\(none\))/gm)].map(([, name]) => String(name))
  },
  obstacle(packages) {
    const { succeeded, output } = run(`apt-get --simulate install --no-install-recommends ${listNames(packages)}`)
    const removed = [...output.matchAll(/^Remv (\S+)/gm)].map(([, name]) => name)
    if (removed.length > 0) return `would remove ${removed.join(', ')}`
    return succeeded ? undefined : 'does not fit in with what is installed'
  }
}

/** Whether this process may install packages without a question. */
export function mayInstall() {
  return isRoot || run('sudo -n true').succeeded
}

/**
 * Asks the person at the terminal for the password that lets packages be installed.
 * @param {() => Package[]} choose
 * @returns {boolean} whether they may be now
 */
export function askToInstall(choose) {
  // Whoever isn't in this group would give a password in vain, and be reported for it.
  if (!process.stdin.isTTY || !hasSudo() || !run('id -nG').output.split(' ').includes('sudo')) return false
  const packages = choose()
  if (packages.length === 0) return false
  console.log(describeChoice({ packages }, 'Your password lets apt-get install them. Ctrl+D leaves them out.'))
  return spawnSync('sudo', ['--validate'], { stdio: 'inherit' }).status === 0
}

/** Brings the lists of packages up to date. Without a connection they stay as they are, which may do. */
export function updateLists() {
  runInTurn(asRoot('apt-get update'))
}

/**
 * Installs packages, but none in the place of another one.
 * @param {Package[]} packages
 * @returns {string} the last that was said of it, which is the reason if it failed
 */
export function install(packages) {
  return runInTurn(installCommand(packages)).output.split('\n').slice(-10).join('\n')
}

/** @param {Package[]} packages */
export function installCommand(packages) {
  return asRoot(`apt-get install --yes --no-remove --no-install-recommends ${listNames(packages)}`)
}

/** @param {string} command */
function asRoot(command) {
  if (isRoot) return command
  return hasSudo() ? `sudo ${command}` : `su -c '${command}'`
}

/** A Debian whose root has a password comes without it. */
function hasSudo() {
  return run('command -v sudo').succeeded
}

/** @param {Package[]} packages */
function listNames(packages) {
  return packages.map(({ name }) => name).join(' ')
}

/**
 * Runs a command that apt does for one at a time. A new system updates itself after its start, which can take minutes.
 * @param {string} command
 */
function runInTurn(command) {
  for (let tries = 0; ; tries++) {
    const answer = run(command)
    if (!answer.output.includes('Could not get lock')) return answer
    if (tries === 0) console.log('The system is installing or updating something else. Waiting for it to end …')
    run('sleep 2')
  }
}

/** @param {string} command */
function run(command) {
  const { status, stdout, stderr } = spawnSync(command, {
    shell: true,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'pipe'],
    maxBuffer: Infinity,
    // What it says is read here, so that it has to be English. With C.UTF-8 it could still be in the user's LANGUAGE.
    env: { ...process.env, LC_ALL: 'C', DEBIAN_FRONTEND: 'noninteractive' }
  })
  return { succeeded: status === 0, output: `${stdout}${stderr}`.trim() }
}

/**
 * Tells the person what is missing, and how to get it.
 * @param {Partial<Choice>} choice
 * @param {string} advice for the packages that can be installed
 */
export function describeChoice({ packages = [], unknown = [], unfit = [] }, advice) {
  const width = Math.max(...[...packages, ...unknown, ...unfit].map(({ name }) => name.length))
  /** @type {[title: string, list: Package[], advice: string][]} */
  const parts = [
    ['These programs are missing:', packages, advice],
    [
      'apt-get finds no package for these:',
      unknown,
      `It may after "${asRoot('apt-get update')}", and on Ubuntu after "${asRoot('add-apt-repository universe')}".`
    ],
    ['Only you can decide on these:', unfit, `"${asRoot('apt-get install NAME')}" says more, and asks before it removes anything.`]
  ]
  return parts
    .filter(([, list]) => list.length > 0)
    .map(([title, list, advice]) => [title, ...list.map(({ name, use }) => `  ${name.padEnd(width)}  ${use}`), advice].join('\n'))
    .join('\n\n')
}
