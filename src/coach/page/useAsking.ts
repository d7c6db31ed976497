import { ref } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import type { TurnOptions } from '../conversation/outbox'
import type { AiChat } from '../conversation/useAiChat'
import { needsProfile } from './profile-gate'

/**
 * A question goes once nothing stands in its way: the runner's consent, and a profile that the answer hangs on. Without
 * one given it is what stands in the composer.
 */
export function useAsking(chat: AiChat, send: (question?: string, options?: TurnOptions) => unknown) {
  const { ensureAiConsent } = useAiConsent()
  const asksForProfile = ref(false)
  let goesWithoutProfile = false
  let waiting: Parameters<typeof send> = []

  async function ask(question?: string, options?: TurnOptions) {
    if (!(await ensureAiConsent())) return
    const isFree = goesWithoutProfile || options?.formAnswer
    if (isFree || !(await needsProfile(question ?? chat.text.value))) return send(question, options)
    waiting = [question, options]
    asksForProfile.value = true
  }

  /** With the profile, or without it: then nobody asks again. */
  function goOn() {
    goesWithoutProfile = true
    return send(...waiting)
  }
  return { ask, asksForProfile, goOn }
}
