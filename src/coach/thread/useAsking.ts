import { ref } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import { joinTexts } from '@/talk/composer/draft'
import type { TurnOptions } from '../conversation/request'
import type { AiChat } from '../conversation/useAiChat'
import { needsProfile } from './profile-gate'

/**
 * A question goes once nothing stands in its way: the runner's consent, and a profile that the answer hangs on. Without
 * one given it is what stands in the composer.
 */
export function useAsking(
  chat: AiChat,
  send: (question: string | undefined, options: TurnOptions | undefined, typed?: string) => Promise<boolean>,
) {
  const { ensureAiConsent } = useAiConsent()
  const asksForProfile = ref(false)
  let goesWithoutProfile = false
  let heldUp: [question?: string, options?: TurnOptions] = []

  async function pass(question?: string, options?: TurnOptions) {
    const typed = question === undefined ? chat.text.value : undefined
    if (!(await ensureAiConsent())) return false
    const isFree = goesWithoutProfile || options?.formAnswer
    if (isFree || !(await needsProfile(question ?? typed!))) return send(question, options, typed)
    heldUp = [question, options]
    asksForProfile.value = true
    return false
  }

  /** Still in the composer, though the runner has sent it and may go on writing */
  let leaving: string | null = null
  /** Sent meanwhile */
  const next: string[] = []
  function sendNext() {
    const { value } = chat.text
    const rest = value.startsWith(leaving!) ? value.slice(leaving!.length) : value
    if (!rest.trim()) return
    next.push(rest.trim())
    chat.text.value = value.slice(0, value.length - rest.length)
  }

  async function ask(question?: string, options?: TurnOptions) {
    if (question !== undefined) return void (await pass(question, options))
    if (leaving !== null) return sendNext()
    leaving = chat.text.value
    const isSent = await pass().finally(() => {
      leaving = null
    })
    for (const words of next.splice(0)) {
      if (!isSent || !chat.enqueue(words)) chat.text.value = joinTexts(chat.text.value, words)
    }
  }

  /** With the profile, or without it: then nobody asks again. */
  function goOn() {
    goesWithoutProfile = true
    return ask(...heldUp)
  }
  return { ask, asksForProfile, goOn }
}
