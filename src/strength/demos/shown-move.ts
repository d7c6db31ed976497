import { isRecord, trimmedText } from '@/lib/checks'

/** A movement that the coach shows in an answer */
export interface ShownMove {
  name: string
  /** 徒手 · 小腿 */
  about: string
  cues: readonly string[]
  /** If an earlier turn of the conversation has a card with the same key, this one is shorter. */
  once: string
  isRepeated?: boolean
}

export function readShownMove({ record }: { record: Record<string, unknown> }): ShownMove | null {
  const demo = isRecord(record.demo) ? record.demo : record
  const [name, moveKey] = [trimmedText(demo.name), trimmedText(demo.moveKey)]
  if (demo.kind !== 'strength_move' || demo.matched !== 'found' || !name) return null
  return {
    name,
    about: [demo.equipment, demo.bodyPart].map(trimmedText).filter(Boolean).join(' · '),
    cues: (Array.isArray(demo.cues) ? demo.cues : []).map(trimmedText).filter(Boolean),
    once: moveKey || name,
  }
}
