/**
 * Whenever a movement begins or ends, the main thread reckons anew everything that moves on the page; in between a
 * phone's compositor needs nobody. So what comes in one after another begins and ends together here: what it waits
 * before its turn and how it rests afterwards become part of its own keyframes.
 */
export function moveAsOne(scene: Element | null) {
  // All is read before anything changes: each question after a change would have the styles reckoned again.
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
