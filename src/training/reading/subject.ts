import { injectLocal, provideLocal } from '@vueuse/core'
import {
  computed,
  hasInjectionContext,
  toValue,
  type ComputedRef,
  type InjectionKey,
  type MaybeRefOrGetter,
} from 'vue'
import { runnerId } from '@/lib/session'

/** Another runner, and through whom he is seen */
export interface OtherRunner {
  /** Null while only the way is known, as of a run that was opened by its address or in a message */
  userId: number | null
  /** A team that both are in; without one he is seen as a friend. */
  teamId?: number | null
  /** The message in which one run was shared, whatever else its runner shows; it shows the runner's own as well. */
  messageId?: number | null
}

/** Through whom a run is seen, as whatever opens or sends it names that; nothing of it for the runner's own */
export interface AccessPath {
  /** A team */
  teamId?: number | null
  /** A friend, whose run it is */
  friendUserId?: number | null
  /** The message in which it was shared */
  messageId?: number | null
}

const isOwner = ({ userId, messageId }: OtherRunner) => userId === runnerId.value && !messageId

/** How a run of theirs is opened: `openPage('activity', { id, ...accessPathOf({ userId, teamId }) })` */
export function accessPathOf(otherRunner: OtherRunner | null): AccessPath {
  if (!otherRunner || isOwner(otherRunner)) return {}
  const { userId, teamId, messageId } = otherRunner
  if (messageId) return { messageId }
  return teamId ? { teamId } : { friendUserId: userId }
}

/** The same from the side of the run that was opened */
export const otherRunnerOf = (
  { teamId, friendUserId, messageId }: AccessPath,
  ownerId: number | null,
): OtherRunner | null => (teamId || friendUserId || messageId ? { userId: ownerId, teamId, messageId } : null)

/**
 * Whose training and body a page shows. It says so once, at its top; whatever stands on it asks here, and what can't be
 * asked for another isn't drawn.
 */
export interface Subject {
  /** Null for the signed-in runner */
  otherRunner: ComputedRef<OtherRunner | null>
  isOwn: ComputedRef<boolean>
  /** How a run on this page is opened and sent: `openPage('activity', { id, ...accessPath.value })` */
  accessPath: ComputedRef<AccessPath>
}

const SUBJECT: InjectionKey<Subject> = Symbol('subject')

const isSameRunner = (one: OtherRunner | null, other: OtherRunner | null) =>
  one?.userId === other?.userId &&
  (one?.teamId ?? null) === (other?.teamId ?? null) &&
  (one?.messageId ?? null) === (other?.messageId ?? null)

function subjectOf(who: MaybeRefOrGetter<OtherRunner | null>): Subject {
  const seen = computed<OtherRunner | null>((before = null) => {
    const wanted = toValue(who)
    if (!wanted || isOwner(wanted)) return null
    return isSameRunner(before, wanted) ? before : wanted
  })
  return {
    otherRunner: seen,
    isOwn: computed(() => seen.value === null),
    accessPath: computed(() => accessPathOf(seen.value)),
  }
}
const OWN = subjectOf(null)

export function provideSubject(who: MaybeRefOrGetter<OtherRunner | null>): Subject {
  const subject = subjectOf(who)
  provideLocal(SUBJECT, subject)
  return subject
}

export const useSubject = (): Subject => (hasInjectionContext() ? injectLocal(SUBJECT, OWN) : OWN)

// ---- What is read of somebody else is held apart from the runner's own, and from what another way shows of them ----

export function keyForSubject(key: readonly unknown[], { otherRunner }: Subject): readonly unknown[] {
  if (!otherRunner.value) return key
  const { userId, teamId = null } = otherRunner.value
  return [...key, { userId, teamId }]
}

/** Of a single activity, whose id says enough: its owner may not be known before it is read. */
export const activityKeyForSubject = (
  key: readonly unknown[],
  { otherRunner }: Subject,
): readonly unknown[] =>
  otherRunner.value
    ? [...key, { teamId: otherRunner.value.teamId ?? null, messageId: otherRunner.value.messageId ?? null }]
    : key

/** What was there last stands until more is here, but never under another's name. */
export function lastKnown<T>({ otherRunner }: Subject, known: () => T | undefined) {
  let whose = otherRunner.value
  return computed<T | undefined>((last) => {
    const isSame = whose === otherRunner.value
    whose = otherRunner.value
    return known() ?? (isSame ? last : undefined)
  })
}
