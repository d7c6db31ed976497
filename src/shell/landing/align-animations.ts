/**
 * Whenever an animation begins or ends, the main thread recalculates everything that moves on the page; in between, a
 * phone's compositor works alone. So this makes the staggered animations of a scene begin and end together: each one's
 * delay, and its wait for the others at the end, become part of its own keyframes.
 */
export function alignAnimations(scene: Element | null) {
  // Everything is read before anything changes: each read after a change would recalculate the styles.
  const moves = (scene?.getAnimations?.({ subtree: true }) ?? []).flatMap((animation) => {
    const effect = animation.effect as KeyframeEffect
    const { delay = 0, duration, iterations } = effect.getComputedTiming()
    if (iterations !== 1) return []
    return [{ effect, delay, duration: Number(duration), frames: effect.getKeyframes() }]
  })
  const whole = Math.max(...moves.map(({ delay, duration }) => delay + duration))
  for (const { effect, delay, duration, frames } of moves) {
    const inTurn = frames.map(({ computedOffset, ...frame }) => ({
      ...frame,
      offset: (delay + computedOffset * duration) / whole,
    }))
    effect.setKeyframes([{ ...frames[0], offset: 0 }, ...inTurn, { ...frames.at(-1), offset: 1 }])
    effect.updateTiming({ delay: 0, duration: whole })
  }
}
