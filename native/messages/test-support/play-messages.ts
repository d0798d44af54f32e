import { existsSync } from 'node:fs'
import { MessagesFile } from './messages-file.ts'
import { addSampleMessages, HANDLES } from './sample-messages.ts'

// Makes the sample file unless it is there, and lets a text arrive in it. It never writes to the real file of Messages.
const path = process.env.KIROA_MESSAGES_DB
const [sender, ...words] = process.argv.slice(2)
if (!path || (sender && words.length === 0)) {
  console.error(`Usage: KIROA_MESSAGES_DB=FILE node scripts/messages.mjs [SENDER TEXT]`)
  console.error(`A sender is a phone number, an e-mail address, or one of: ${Object.keys(HANDLES).join(', ')}`)
  process.exit(1)
}

const isNew = !existsSync(path)
const file = new MessagesFile(path)
if (isNew) addSampleMessages(file)
console.log(isNew ? `Made ${path} with the sample conversations.` : `${path} is there.`)
if (sender) {
  const handle = new Map(Object.entries(HANDLES)).get(sender) ?? sender
  file.addMessage(handle, words.join(' '), { isRead: false })
  console.log(`A text from ${handle} has arrived.`)
}
file.close()
