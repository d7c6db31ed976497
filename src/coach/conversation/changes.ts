import { publishNews } from '@/lib/news'

const TRAINING = /^(generate|adjust|apply|reject|draft|change|propose)|TrainingGoal$/
const PROFILE = /^(update|save|remove|record|remember|forget|suggest)/

interface Call {
  id: string
  name: string
}

/** Publishes news when tools of the coach may have changed something, but never twice for the same call. */
export function createChangePublisher() {
  const published = new Set<string>()
  return (done: readonly Call[]) => {
    const names = done.flatMap(({ id, name }) => (published.has(id) ? [] : name))
    for (const { id } of done) published.add(id)
    if (names.some((name) => TRAINING.test(name))) publishNews('training', 'any')
    if (names.some((name) => PROFILE.test(name))) publishNews('profile', 'any')
  }
}
