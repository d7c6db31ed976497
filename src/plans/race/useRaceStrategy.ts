import { computed, onScopeDispose, ref, watch } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import { resolveErrorText } from '@/lib/requests/errors'
import { useStored } from '@/lib/storage'
import { runnerId } from '@/lib/session'
import type { PlanOnShow } from '../page/plan-on-show'
import { planStrategyKey, readStrategy, storedAs, strategyKey, type KeptStrategy } from './strategy'
import { writeStrategy } from './write-strategy'

/** What the coach wrote for a plan's race, and what he is writing */
export function useRaceStrategy(plan: () => PlanOnShow) {
  const cacheKey = computed(() => strategyKey(plan(), runnerId.value))
  const latest = useStored(() => storedAs(cacheKey.value), readStrategy)
  /** From when each block had its own */
  const former = useStored(() => storedAs(planStrategyKey(plan())), readStrategy)
  const kept = computed(() => latest.value ?? former.value)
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
  watch(cacheKey, () => {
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
      latest.value = { ...basis, cacheKey: cacheKey.value, generatedAt, summaryText, promptUsed: prompt }
      text.value = ''
    } catch (failure) {
      if (run === own) error.value = resolveErrorText(failure, '比赛策略分析失败，请重试')
    } finally {
      if (run === own) stop()
    }
  }

  return { kept, status, text, error, isWriting: computed(() => status.value !== ''), write, stop }
}
