import { chatApi, type CoachContextRef } from '@/lib/api/coach'
import { positiveNumberOrNull } from '@/lib/checks'
import { dataOf } from '@/lib/requests/envelope'
import { wait } from '@/lib/requests/transport'

const PATIENCE_MS = 1500

/** The conversation that was begun about an activity; null if there is none, or if it can't be found in time */
export async function findAnchoredConversation(about: CoachContextRef | null): Promise<number | null> {
  const activityId = about?.kind === 'ACTIVITY' && positiveNumberOrNull(about.trainResultId)
  if (!activityId) return null
  const lookUp = async () => {
    const data = await dataOf(chatApi.getActivityMentions(activityId))
    const anchored = data.find(({ source }) => source === 'ANCHOR')
    return positiveNumberOrNull(Number(anchored?.conversationId))
  }
  return Promise.race([lookUp().catch(() => null), wait(PATIENCE_MS).then(() => null)])
}
