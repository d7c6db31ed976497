import { chatApi, type CoachContextRef } from '@/lib/api/coach'
import { positiveNumberOrNull } from '@/lib/checks'
import { wait } from '@/lib/requests/transport'

const PATIENCE_MS = 1500

/** The conversation that an activity has already; null when there is none, or when it takes too long. */
export async function findAnchoredConversation(about: CoachContextRef | null): Promise<number | null> {
  const activityId = about?.kind === 'ACTIVITY' && positiveNumberOrNull(about.trainResultId)
  if (!activityId) return null
  const lookUp = async () => {
    const { code, data } = await chatApi.getActivityMentions(activityId)
    const anchored = code === 200 || code === 0 ? data.find(({ source }) => source === 'ANCHOR') : undefined
    return positiveNumberOrNull(Number(anchored?.conversationId))
  }
  return Promise.race([lookUp().catch(() => null), wait(PATIENCE_MS).then(() => null)])
}
