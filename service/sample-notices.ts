import { signupMessageId } from './discussion/sample-talks.ts'
import { inboxOf } from './notices.ts'
import samples from './data/notices.json'
import { sampleId, type SampleName } from './people.ts'
import { joinRecords } from './teams/joining.ts'
import { worldPart, type World } from './world.ts'
import { momentOf } from './sample-time.ts'
import { placeholderValue } from './sample-placeholders.ts'

/** Fills the sample people's inboxes with notices of the last weeks. Call it before reading an inbox. */
export const fillInboxes = worldPart('written-notices', (world) => {
  samples.notices.forEach(({ to, at, type, title, read, content }, index) => {
    if (type.includes('GROWTH')) return
    const userId = sampleId[to as SampleName]
    const filled = contentOf(world, content)
    if (!filled) return
    const createdAt = momentOf(world, at)
    const isRead = read || !linkToRecord(world, userId, type, filled)
    const notice = { id: index + 1, type, title, content: filled, isRead, createdAt, sortAt: createdAt }
    inboxOf(world, userId).notices.push(notice)
  })
  return true
})

type Content = Record<string, unknown>

/** Links an invitation or a join request to its record, so that it can be answered. False for a settled request */
function linkToRecord(world: World, userId: number, type: string, content: Content): boolean {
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

/** `{message next-long}` is the id of the message with the sign-up of that name. */
const valueOf = (world: World, inside: string) =>
  inside.startsWith('message ') ? signupMessageId(world, inside.slice(8)) : placeholderValue(world, inside)

function contentOf(world: World, content: object): Content | null {
  const fields = Object.entries(content).map(([field, value]) => {
    if (typeof value !== 'string') return [field, value]
    const whole = /^\{([^}]*)\}$/.exec(value)
    return [
      field,
      whole
        ? valueOf(world, whole[1]!)
        : value.replaceAll(/\{([^}]*)\}/g, (_, inside: string) => String(valueOf(world, inside))),
    ]
  })
  return fields.some(([, value]) => value === null) ? null : Object.fromEntries(fields)
}
