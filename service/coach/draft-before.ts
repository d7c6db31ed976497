import type { Glance } from '../figures/glance.ts'
import { planDraftOf } from '../plans/draft.ts'
import type { World } from '../world.ts'
import type { Conversation } from './conversation.ts'

/** The draft of the plan that a conversation has come to */

function lastDraft(messages: Conversation['messages'], world: World, userId: number) {
  const last = messages
    .filter(({ role, content }) => role === 'TOOL' && content?.includes('"generatedPlanId"'))
    .at(-1)
  const [, id] = /"generatedPlanId":(\d+)/.exec(last?.content ?? '') ?? []
  return id === undefined ? undefined : planDraftOf(world, userId, Number(id))
}

/** The last draft that he handed over went into the calendar. */
export const isApplied = ({ messages }: Conversation, { world, userId }: Glance): boolean =>
  lastDraft(messages, world, userId)?.status === 'APPLIED'

const TURNS_KEPT = 2
/** The draft that is still talked of, and neither applied nor dropped */
export function draftBefore({ messages, userId, topic }: Conversation, world: World) {
  const asked = messages.flatMap(({ role }, place) => (role === 'USER' ? place : []))
  const draft = lastDraft(messages.slice(asked.at(-TURNS_KEPT) ?? 0), world, userId)
  return draft?.status === 'DRAFT' && !draft.teamId && topic !== 'drop-draft' ? draft : null
}
