import { computed, onScopeDispose, ref, watch } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import { resolveErrorText } from '@/lib/requests/errors'
import { useStored } from '@/lib/storage'
import { readStrategy, storedStrategyKey, strategyKey, type KeptStrategy } from './strategy'
import { writeStrategy } from './write-strategy'

/** What the coach wrote for a plan's race, and what he is writing */
export function useRaceStrategy(planId: () => number) {
  const kept = useStored(() => storedStrategyKey(planId()), readStrategy)
  /** Empty while he isn't at it */
  const status = ref('')
  const text = ref('')
  const error = ref('')
  let run: AbortController | null = null

  function stop() {
    run?.abort()
    run = null
    status.value = ''
    // The last whole one counts for more than the beginning of another.
    if (kept.value) text.value = ''
  }
  watch(planId, () => {
    stop()
    text.value = ''
    error.value = ''
  })
  onScopeDispose(stop)

  async function write(
    prompt: string,
    basis: Omit<KeptStrategy, 'cacheKey' | 'generatedAt' | 'summaryText' | 'promptUsed'>,
  ) {
    if (run) return
    const own = new AbortController()
    run = own
    error.value = ''
    text.value = ''
    status.value = '正在分析比赛策略…'
    const whileOwn = (hear: (said: string) => void) => (said: string) => {
      if (run === own) hear(said)
    }
    try {
      const summaryText = (await useAiConsent().ensureAiConsent())
        ? await writeStrategy(prompt, {
            signal: own.signal,
            onStatus: whileOwn((said) => (status.value = said)),
            onText: whileOwn((said) => (text.value = said)),
          })
        : ''
      if (run !== own || !summaryText) return
      const generatedAt = new Date().toISOString()
      kept.value = { ...basis, cacheKey: strategyKey(planId()), generatedAt, summaryText, promptUsed: prompt }
      text.value = ''
    } catch (failure) {
      if (run === own) error.value = resolveErrorText(failure, '比赛策略分析失败，请重试')
    } finally {
      if (run === own) stop()
    }
  }

  return { kept, status, text, error, isWriting: computed(() => status.value !== ''), write, stop }
}
