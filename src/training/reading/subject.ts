import { injectLocal, provideLocal } from '@vueuse/core'
import { computed, hasInjectionContext, toValue, type ComputedRef, type InjectionKey } from 'vue'
import type { MaybeRefOrGetter } from 'vue'
import { isRecord } from '@/lib/checks'
import { runnerId } from '@/lib/session'

/** Another runner, and through whom he is seen */
export interface Seen {
  /** Null while only his team is known, as of a run that was opened by its address */
  userId: number | null
  /** A team that both are in; without one he is seen as a friend. */
  teamId?: number | null
  /** The message in which he shared one run, whatever else he shows */
  messageId?: number | null
}

/**
 * Whose training and body a page shows. It says so once, at its top; whatever stands on it asks here, and what can't be
 * asked for another isn't drawn.
 */
export interface Subject {
  /** Null for the signed-in runner */
  seen: ComputedRef<Seen | null>
  isOwn: ComputedRef<boolean>
}

const SUBJECT: InjectionKey<Subject> = Symbol('subject')

const isSameRunner = (one: Seen | null, other: Seen | null) =>
  one?.userId === other?.userId &&
  (one?.teamId ?? null) === (other?.teamId ?? null) &&
  (one?.messageId ?? null) === (other?.messageId ?? null)

function subjectOf(who: MaybeRefOrGetter<Seen | null>): Subject {
  const seen = computed<Seen | null>((before = null) => {
    const wanted = toValue(who)
    if (wanted?.userId === runnerId.value) return null
    return isSameRunner(before, wanted) ? before : wanted
  })
  return { seen, isOwn: computed(() => seen.value === null) }
}
const OWN = subjectOf(null)

export function provideSubject(who: MaybeRefOrGetter<Seen | null>): Subject {
  const subject = subjectOf(who)
  provideLocal(SUBJECT, subject)
  return subject
}

export const useSubject = (): Subject => (hasInjectionContext() ? injectLocal(SUBJECT, OWN) : OWN)

// ---- What is read of somebody else is held apart from the runner's own, and from what another way shows of them ----

export function keyOf(key: readonly unknown[], { seen }: Subject): readonly unknown[] {
  if (!seen.value) return key
  const { userId, teamId = null } = seen.value
  return [...key, { userId, teamId }]
}

/** It was asked for another. */
export const isAnothers = (key: readonly unknown[]) => isRecord(key.at(-1))

/** Of a single activity, whose id says enough: its owner may not be known before it is read. */
export const activityKeyOf = (key: readonly unknown[], { seen }: Subject): readonly unknown[] =>
  seen.value ? [...key, { teamId: seen.value.teamId ?? null, messageId: seen.value.messageId ?? null }] : key

/** What was there last stands until more is here, but never under another's name. */
export function lastKnown<T>({ seen }: Subject, known: () => T | undefined) {
  let whose = seen.value
  return computed<T | undefined>((last) => {
    const isSame = whose === seen.value
    whose = seen.value
    return known() ?? (isSame ? last : undefined)
  })
}
