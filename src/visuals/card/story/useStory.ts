import { useIntersectionObserver } from '@vueuse/core'
import { computed, onBeforeUnmount, reactive, ref, type Ref } from 'vue'
import type { useEntrance } from '../../frame/useEntrance'
import { beatDwellMs, type BeatIndex, type Story } from './story'

const CHAIN_STEP_MS = 950
const BEFORE_EVIDENCE = 3
const WHOLE_CHAIN = 5
const REVEAL_MS = 900

/**
 * Tells a chart's story once its card comes into view: first the reasoning as far as the hypothesis, step by step, then
 * beat after beat. Without motion, everything is shown at once.
 */
export function useStory(
  story: () => Story | null,
  card: Readonly<Ref<HTMLElement | null>>,
  { play: drawAgain, isStill }: ReturnType<typeof useEntrance>,
) {
  const beats = computed(() => story()?.beats ?? [])
  const hasChain = computed(() => Boolean(story()?.chain.length))

  const now = ref<BeatIndex>(isStill || !beats.value.length ? null : 0)
  const lit = ref<number | null>(isStill || !hasChain.value ? null : 1)
  /** How far the current beat's figure has been counted up, from 0 to 1 */
  const revealed = ref(1)

  let timer: ReturnType<typeof setTimeout> | undefined
  let frame = 0
  function stop() {
    clearTimeout(timer)
    cancelAnimationFrame(frame)
  }
  onBeforeUnmount(stop)

  function countUp() {
    const start = performance.now()
    revealed.value = 0
    const step = () => {
      revealed.value = Math.min(1, (performance.now() - start) / REVEAL_MS)
      if (revealed.value < 1) frame = requestAnimationFrame(step)
    }
    frame = requestAnimationFrame(step)
  }

  const isLast = (index: number) => index === beats.value.length - 1
  function goTo(index: number, goesOn = false) {
    stop()
    const beat = beats.value[index]
    if (!beat) return
    now.value = index
    revealed.value = 1
    // The conclusion is lit in `reveal` beats and in the last beat.
    if (hasChain.value) lit.value = beat.kind === 'reveal' || isLast(index) ? WHOLE_CHAIN : WHOLE_CHAIN - 1
    if (beat.kind === 'reveal') countUp()
    if (goesOn && !isLast(index)) timer = setTimeout(() => goTo(index + 1, true), beatDwellMs(beat, index))
  }

  function tell() {
    void drawAgain()
    goTo(0, true)
  }
  function reason(step: number) {
    lit.value = step
    timer = setTimeout(() => (step < BEFORE_EVIDENCE ? reason(step + 1) : tell()), CHAIN_STEP_MS)
  }
  function play() {
    if (isStill || !beats.value.length) return
    stop()
    now.value = 0
    revealed.value = 1
    if (hasChain.value) reason(1)
    else tell()
  }

  if (!isStill && beats.value.length) {
    const { stop: stopWatching } = useIntersectionObserver(
      card,
      ([entry]) => {
        if (!entry?.isIntersecting) return
        stopWatching()
        play()
      },
      { rootMargin: '0px 0px -25% 0px' },
    )
  }

  const isOver = computed(() => now.value === null || isLast(now.value))
  return reactive({
    isStill,
    now,
    lit,
    revealed,
    beats,
    isOver,
    caption: computed(() => (beats.value[now.value ?? beats.value.length - 1] ?? { caption: '' }).caption),
    headline: computed(() => {
      const beat = now.value === null ? undefined : beats.value[now.value]
      return isOver.value || beat?.kind === 'reveal' ? (story()?.headline ?? '') : ''
    }),
    hasConcluded: computed(() => lit.value === null || lit.value === WHOLE_CHAIN),
    /** The chart is the evidence, so it stays faded until the reasoning reaches that step. */
    isWaiting: computed(() => lit.value !== null && lit.value <= BEFORE_EVIDENCE),
    play,
    /** Goes to a beat that the runner has chosen, and stays there. */
    goTo: (index: number) => !isStill && goTo(index),
  })
}

export type StoryTelling = ReturnType<typeof useStory>
