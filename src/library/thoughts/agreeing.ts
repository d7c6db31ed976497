import { shallowReactive } from 'vue'
import { thoughtApi, thoughtsKey, type LibraryThought } from '@/lib/api/thoughts'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { resolveErrorText } from '@/lib/requests/errors'
import { invalidate } from '@/lib/requests/read'
import { isCanceled } from '@/lib/requests/request-error'
import { onAccountChange } from '@/lib/session'
import { trackEvent } from '@/lib/telemetry'
import { toast } from '@/lib/toast'
import { THOUGHT_ERROR_TEXTS } from './error-texts'

/** Agrees with a thought, or takes that back. `agreementOf` counts the last press without waiting for the service. */

/** What the runner pressed, until the service's answers show the same or a request has failed */
const pressed = shallowReactive(new Map<number, boolean>())
const running = new Set<number>()
onAccountChange(() => pressed.clear())

type Agreed = Pick<LibraryThought, 'id' | 'agreed' | 'agreeCount'>

export function agreementOf({ id, agreed = false, agreeCount }: Agreed) {
  const isAgreed = pressed.get(id) ?? agreed
  const change = Number(isAgreed) - Number(agreed)
  return { isAgreed, count: Math.max(0, agreeCount + change) }
}

/** Sends one request after the other, so that the last press is also the last to arrive */
async function bringUpToDate(id: number) {
  if (running.has(id)) return
  running.add(id)
  try {
    let sent: boolean | undefined
    for (let wanted = pressed.get(id); wanted !== undefined && wanted !== sent; wanted = pressed.get(id)) {
      unwrapEnvelope(await thoughtApi.agree(id, wanted))
      sent = wanted
      if (pressed.get(id) === sent) await invalidate(...thoughtsKey)
    }
  } catch (failure) {
    if (!isCanceled(failure)) toast.error(resolveErrorText(failure, '没记上，再点一次', THOUGHT_ERROR_TEXTS))
  } finally {
    running.delete(id)
    pressed.delete(id)
  }
}

export async function toggleThoughtAgree(thought: Agreed, surface: string) {
  const isAgreed = !agreementOf(thought).isAgreed
  pressed.set(thought.id, isAgreed)
  if (isAgreed) trackEvent('library_social_action', { action: 'agree', surface })
  await bringUpToDate(thought.id)
}
