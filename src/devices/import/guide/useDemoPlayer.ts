/*
 * Runs the demonstration on two clocks that `goTo` starts together: timeouts make the events of a
 * step happen, and animation frames add up `elapsed` until `progress` is 1 and the next step
 * begins. Each step is entered through `goTo`, which first clears the timers, flags and pointer of
 * the last one.
 */
import { computed, onBeforeUnmount, onMounted, reactive, ref, watch, type Ref } from 'vue'
import { prefersReducedMotion } from '@/lib/motion'
import { demoEventsOf, HISTORY_IMPORT_DEMOS, type DemoBrand } from './demos'

const TAP_MS = 260

/** Plays the steps in a loop. With reduced motion it doesn't start by itself, and each step shows its last state. */
export function useDemoPlayer(brand: () => DemoBrand, stage: Ref<HTMLElement | null>) {
  const isStill = prefersReducedMotion()
  const demo = computed(() => HISTORY_IMPORT_DEMOS[brand()])
  const step = ref(0)
  const isPlaying = ref(!isStill)
  const elapsed = ref(0)
  const progress = computed(() => Math.min(1, elapsed.value / demo.value.steps[step.value]!.duration))
  const happened = ref<ReadonlySet<string>>(new Set())
  const pointer = reactive({ isShown: false, isTapping: false, x: 50, y: 50 })

  let timers: ReturnType<typeof setTimeout>[] = []
  const later = (ms: number, run: () => void) => timers.push(setTimeout(run, ms))
  function stopTimers() {
    timers.forEach(clearTimeout)
    timers = []
  }

  // Aims at 70% of the spot's width and 60% of its height, in percent of the stage. For a spot 100
  // wide that starts 100 from the left of a 400 wide stage, x is 100 * 170 / 400 = 42.5.
  function pointAt(spot: string) {
    const target = stage.value?.querySelector(`[data-current] [data-spot="${spot}"]`)?.getBoundingClientRect()
    const frame = stage.value?.getBoundingClientRect()
    // A stage without width, such as a hidden one, would mean dividing by zero.
    if (!target || !frame?.width) return
    pointer.x = (100 * (target.left + target.width * 0.7 - frame.left)) / frame.width
    pointer.y = (100 * (target.top + target.height * 0.6 - frame.top)) / frame.height
    pointer.isShown = true
  }

  function goTo(index: number) {
    stopTimers()
    // Wraps both ways: 4 becomes 0, and -1 becomes 3.
    step.value = (index + 4) % 4
    elapsed.value = 0
    lastFrame = performance.now()
    pointer.isShown = pointer.isTapping = false
    happened.value = new Set()
    for (const { at, to, taps, leaves, on = [], off } of demoEventsOf(brand(), step.value)) {
      const happen = () => {
        happened.value = new Set([...happened.value, ...on].filter((thing) => thing !== off))
        if (isStill) return
        if (to) pointAt(to)
        if (leaves) pointer.isShown = false
        if (taps) {
          pointer.isTapping = true
          later(TAP_MS, () => {
            pointer.isTapping = false
          })
        }
      }
      if (isStill) happen()
      else later(at, happen)
    }
  }

  let lastFrame = 0
  let frame = 0
  function onFrame(now: number) {
    // A frame's timestamp can be earlier than the `performance.now()` that `goTo` stored, which
    // would give a negative time.
    const passed = Math.max(0, now - lastFrame)
    lastFrame = now
    if (isPlaying.value) {
      elapsed.value += passed
      if (progress.value === 1) goTo(step.value + 1)
    }
    frame = requestAnimationFrame(onFrame)
  }

  onMounted(() => {
    goTo(0)
    frame = requestAnimationFrame(onFrame)
  })
  onBeforeUnmount(() => {
    cancelAnimationFrame(frame)
    stopTimers()
  })
  watch(brand, () => {
    isPlaying.value = !isStill
    goTo(0)
  })

  return { demo, step, isPlaying, progress, happened, pointer, goTo }
}
