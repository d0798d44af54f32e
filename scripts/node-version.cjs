// Runs before the scripts, which an old Node cannot even read, and so uses only what every Node knows.
const { readFileSync } = require('fs')

const needed = JSON.parse(readFileSync(`${__dirname}/../package.json`, 'utf8')).engines.node.replace('>=', '')
const { node: present } = process.versions

if (present.localeCompare(needed, 'en', { numeric: true }) < 0) {
  console.error(`This is Node ${present}, but Kiroa needs ${needed} or newer, which https://nodejs.org/en/download has for every system.`)
  process.exit(1)
}
