import { computed, onScopeDispose, ref, watch } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import { resolveErrorText } from '@/lib/requests/errors'
import { useStored } from '@/lib/storage'
import { runnerId } from '@/lib/session'
import type { PlanOnShow } from '../page/plan-on-show'
import { planStrategyKey, readStrategy, storageKeyOf, strategyKey, type SavedStrategy } from './strategy'
import { writeStrategy } from './write-strategy'

/** The stored strategy for a plan's race, and the one that the coach is writing */
export function useRaceStrategy(plan: () => PlanOnShow) {
  const cacheKey = computed(() => strategyKey(plan(), runnerId.value))
  const latest = useStored(() => storageKeyOf(cacheKey.value), readStrategy)
  /** A strategy may also be stored for the shown block alone. */
  const former = useStored(() => storageKeyOf(planStrategyKey(plan())), readStrategy)
  const kept = computed(() => latest.value ?? former.value)
  /** What the coach is doing; empty while he isn't writing */
  const status = ref('')
  const text = ref('')
  const error = ref('')
  let job: AbortController | null = null

  function stop() {
    job?.abort()
    job = null
    status.value = ''
    // A complete older strategy is worth more than the beginning of a new one.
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
    basis: Omit<SavedStrategy, 'cacheKey' | 'generatedAt' | 'summaryText' | 'promptUsed'>,
  ) {
    if (job) return
    const own = new AbortController()
    job = own
    error.value = ''
    text.value = ''
    status.value = '正在分析比赛策略…'
    const whileOwn = (hear: (said: string) => void) => (said: string) => {
      if (job === own) hear(said)
    }
    try {
      const summaryText = (await useAiConsent().ensureAiConsent())
        ? await writeStrategy(prompt, {
            signal: own.signal,
            onStatus: whileOwn((said) => (status.value = said)),
            onText: whileOwn((said) => (text.value = said)),
          })
        : ''
      if (job !== own || !summaryText) return
      const generatedAt = new Date().toISOString()
      latest.value = { ...basis, cacheKey: cacheKey.value, generatedAt, summaryText, promptUsed: prompt }
      text.value = ''
    } catch (failure) {
      if (job === own) error.value = resolveErrorText(failure, '比赛策略分析失败，请重试')
    } finally {
      if (job === own) stop()
    }
  }

  return { kept, status, text, error, isWriting: computed(() => status.value !== ''), write, stop }
}
