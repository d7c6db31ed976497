/** `npm run ask -- runner '今天练什么' '那明天呢'`: prints the scripted coach's answers in one conversation. */

import { createServer } from 'vite'
import { prepare, root } from './lib/run.js'

const [person, ...questions] = process.argv.slice(2)
prepare()
/**
 * In middleware mode Vite opens no port of its own. It is here only to load the service's
 * TypeScript modules.
 */
const server = await createServer({ root, logLevel: 'error', server: { middlewareMode: true, ws: false } })
const load = (module) => server.ssrLoadModule(`/service/${module}.ts`)
const { createWorld } = await load('world')
const { sampleId } = await load('people')
// The check follows the loading, because the names come from the service itself. `Object.hasOwn`
// also turns down inherited names such as `toString`.
if (!questions.length || !Object.hasOwn(sampleId, person)) {
  console.error(`npm run ask -- runner '今天练什么'\nThese can ask: ${Object.keys(sampleId).join(', ')}`)
  process.exit(1)
}
const { createEarlierConversation } = await load('coach/talk/earlier')

const asked = questions.map((question) => ({ at: Date.now(), question }))
const { messages } = createEarlierConversation(createWorld(), sampleId[person], asked)
// Messages in other roles aren't printed as text. The names of called tools follow the message
// that called them, even if it has no content.
for (const { role, content, toolCalls = [] } of messages) {
  if (role === 'USER') console.log(`\n> ${content}`)
  if (role === 'ASSISTANT' && content) console.log(content)
  for (const { name } of toolCalls) console.log(`  (${name})`)
}
await server.close()
