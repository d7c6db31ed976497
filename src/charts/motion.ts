/** How charts move. Spread the fragments into a chart's option. */

const STAGGER_MS = 18
const LONGEST_STAGGER_MS = 320

/** Shapes of one series turn into those of the next. */
export const morphTransition = () => ({
  universalTransition: { enabled: true, divideShape: 'clone' as const },
})

export const staggerDelay = (index: number): number =>
  Number.isFinite(index) && index > 0 ? Math.min(Math.floor(index) * STAGGER_MS, LONGEST_STAGGER_MS) : 0

export const chartAnimation = ({ stagger = true } = {}) => ({
  animation: true,
  animationDuration: 600,
  animationEasing: 'cubicOut' as const,
  animationDurationUpdate: 420,
  animationEasingUpdate: 'cubicInOut' as const,
  ...(stagger && { animationDelay: staggerDelay }),
})
