import { news } from '@/lib/news'
import type { StreamingToolCall } from './turn'

const TRAINING = /^(generate|adjust|apply|reject|draft|change|propose)/
const PROFILE = /^(update|save|remove|record)/

/** A turn has ended: whatever the coach changed with his tools is told here, once for all screens. */
export function tellChanges(toolCalls: readonly StreamingToolCall[]) {
  const done = toolCalls.filter(({ status }) => status === 'complete').map(({ name }) => name)
  if (done.some((name) => TRAINING.test(name))) news('training', 'any')
  if (done.some((name) => PROFILE.test(name))) news('profile', 'any')
}
