import { ref } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import { joinTexts } from '@/talk/composer/draft'
import type { TurnOptions } from '../conversation/request'
import type { AiChat } from '../conversation/useAiChat'
import { needsProfile } from './profile-gate'

/**
 * Sends a question once the runner has given their AI consent. If the answer depends on the training profile, they may
 * be asked to complete that first. Without a `question`, the text in the composer is sent.
 */
export function useAsking(
  chat: AiChat,
  send: (question: string | undefined, options: TurnOptions | undefined, typed?: string) => Promise<boolean>,
  /** For questions that the runner sends while another is still being sent */
  optionsOfNext: () => TurnOptions | undefined,
) {
  const { ensureAiConsent } = useAiConsent()
  const asksForProfile = ref(false)
  let goesWithoutProfile = false
  let postponed: [question?: string, options?: TurnOptions] = []

  async function pass(question?: string, options?: TurnOptions) {
    const typed = question === undefined ? chat.text.value : undefined
    if (!(await ensureAiConsent())) return false
    const isFree = goesWithoutProfile || options?.formAnswer
    if (isFree || !(await needsProfile(question ?? typed!))) return send(question, options, typed)
    postponed = [question, options]
    asksForProfile.value = true
    return false
  }

  /** The text that is being sent. It may still be in the composer, where the runner can go on writing. */
  let sending: string | null = null
  /** Texts for which the runner has pressed send meanwhile */
  const next: string[] = []
  function sendNext() {
    const { value } = chat.text
    const rest = value.startsWith(sending!) ? value.slice(sending!.length) : value
    if (!rest.trim()) return
    next.push(rest.trim())
    chat.text.value = value.slice(0, value.length - rest.length)
  }

  async function ask(question?: string, options?: TurnOptions) {
    if (question !== undefined) return void (await pass(question, options))
    if (sending !== null) return sendNext()
    sending = chat.text.value
    const isSent = await pass().finally(() => {
      sending = null
    })
    for (const words of next.splice(0)) {
      if (!isSent || !chat.enqueue(words, optionsOfNext()))
        chat.text.value = joinTexts(chat.text.value, words)
    }
  }

  /** The runner has completed the profile, or goes on without it. They aren't asked again. */
  function goOn() {
    goesWithoutProfile = true
    return ask(...postponed)
  }
  return { ask, asksForProfile, goOn }
}
