import { signupMessageId } from './discussion/sample-talks.ts'
import { inboxOf } from './notices.ts'
import written from './data/notices.json'
import { sampleId, type SampleName } from './people.ts'
import { joinRecords } from './teams/joining.ts'
import { worldPart, type World } from './world.ts'
import { momentOf } from './sample-time.ts'
import { meaningOf } from './sample-words.ts'

/** What the sample people's inboxes hold from the last weeks. Call it before an inbox is read. */
export const fillInboxes = worldPart('written-notices', (world) => {
  written.notices.forEach(({ to, at, type, title, read, content }, place) => {
    if (type.includes('GROWTH')) return
    const userId = sampleId[to as SampleName]
    const told = contentOf(world, content)
    if (!told) return
    const createdAt = momentOf(world, at)
    const isRead = read || !connect(world, userId, type, told)
    const notice = { id: place + 1, type, title, content: told, isRead, createdAt, sortAt: createdAt }
    inboxOf(world, userId).notices.push(notice)
  })
  return true
})

type Content = Record<string, unknown>

/** An invitation or a request is one that can be answered; false when it no longer can. */
function connect(world: World, userId: number, type: string, content: Content): boolean {
  const records = joinRecords(world)
  const { teamId, invitor, requesterId, trainSetId } = content as Record<string, number>
  if (type === 'TEAM_JOIN_REQUEST') {
    const request = records.requests.find((one) => one.teamId === teamId && one.requesterId === requesterId)
    content.requestId = request?.id
    return request?.status === 'PENDING'
  }
  if (type === 'TEAM_INVITATION' && !trainSetId) {
    const id = records.nextId++
    records.invitations.push({ id, teamId: teamId!, invitor: invitor!, invitee: userId, status: 'SEND' })
    content.id = id
  }
  return true
}

/** A notice of a sign-up leads to its message. */
const valueOf = (world: World, inside: string) =>
  inside.startsWith('message ') ? signupMessageId(world, inside.slice(8)) : meaningOf(world, inside)

function contentOf(world: World, content: object): Content | null {
  const told = Object.entries(content).map(([field, value]) => {
    if (typeof value !== 'string') return [field, value]
    const whole = /^\{([^}]*)\}$/.exec(value)
    return [
      field,
      whole
        ? valueOf(world, whole[1]!)
        : value.replaceAll(/\{([^}]*)\}/g, (_, inside: string) => String(valueOf(world, inside))),
    ]
  })
  return told.some(([, value]) => value === null) ? null : Object.fromEntries(told)
}
