import { publishNews } from '@/lib/news'

const TRAINING = /^(generate|adjust|apply|reject|draft|change|propose)|TrainingGoal$/
const PROFILE = /^(update|save|remove|record|remember|forget|suggest)/

interface Call {
  id: string
  name: string
}

/** What the coach changes with his tools is told as soon as it is done, once for all screens and his own cards. */
export function changeTeller() {
  const told = new Set<string>()
  return (done: readonly Call[]) => {
    const names = done.flatMap(({ id, name }) => (told.has(id) ? [] : name))
    for (const { id } of done) told.add(id)
    if (names.some((name) => TRAINING.test(name))) publishNews('training', 'any')
    if (names.some((name) => PROFILE.test(name))) publishNews('profile', 'any')
  }
}
