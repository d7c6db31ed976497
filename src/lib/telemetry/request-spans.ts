import { nextTick, onActivated, onBeforeUnmount, onDeactivated } from 'vue'
import type { EventProps } from './events'
import { startViewBlock, type ViewBlock } from './performance'

/**
 * Measures how long the blocks of a view take to load. A newer load of a block replaces the older one, and leaving the
 * view cancels all. When a kept-alive view returns, the blocks that it still has are reported as loaded from the cache.
 */
export function useRequestSpans() {
  const running = new Map<string, ViewBlock>()
  const readyProps = new Map<string, EventProps>()
  let wasLeft = false

  function startSpan(key: string, props: EventProps = {}): ViewBlock {
    running.get(key)?.end('canceled', { reason: 'superseded' })
    const block = startViewBlock(key, props)
    running.set(key, block)
    let hasEnded = false
    const isRunning = () => running.get(key) === block

    async function end(outcome = 'ready', extra: EventProps = {}) {
      if (hasEnded || !isRunning()) return
      hasEnded = true
      if (outcome === 'ready') {
        await nextTick()
        if (!isRunning()) return
        readyProps.set(key, { ...props, ...extra })
      } else if (outcome === 'error') readyProps.delete(key)
      block.end(outcome, extra)
      running.delete(key)
    }
    return { end: (outcome, extra) => void end(outcome, extra) }
  }

  function cancelAll(reason: string) {
    for (const block of running.values()) block.end('canceled', { reason })
    running.clear()
  }

  onDeactivated(() => {
    wasLeft = true
    cancelAll('deactivated')
  })
  onBeforeUnmount(() => cancelAll('unmounted'))
  onActivated(() => {
    if (!wasLeft) return
    for (const [key, props] of readyProps) startViewBlock(key, { ...props, cacheStatus: 'cache' }).end()
  })
  return startSpan
}
