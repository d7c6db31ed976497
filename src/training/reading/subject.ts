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

/** Another runner, and what lets the viewer see their training */
export interface OtherRunner {
  /** Null while unknown, as for a run that was opened by a link or in a message */
  userId: number | null
  /** A team that both belong to. Without a team or a message, training is requested as for a friend. */
  teamId?: number | null
  /** The message in which one run was shared. The viewer's own runs in a message are read through it, too. */
  messageId?: number | null
}

/**
 * What lets the viewer see a run, passed on when the run is opened or sent; empty for the viewer's own runs outside
 * messages
 */
export interface AccessPath {
  /** A team to which the viewer and the owner belong */
  teamId?: number | null
  /** The friend whose run it is */
  friendUserId?: number | null
  /** The message in which the run was shared */
  messageId?: number | null
}

const isOwner = ({ userId, messageId }: OtherRunner) => userId === runnerId.value && !messageId

/** To open a run of this runner: `openPage('activity', { id, ...accessPathOf({ userId, teamId }) })` */
export function accessPathOf(otherRunner: OtherRunner | null): AccessPath {
  if (!otherRunner || isOwner(otherRunner)) return {}
  const { userId, teamId, messageId } = otherRunner
  if (messageId) return { messageId }
  return teamId ? { teamId } : { friendUserId: userId }
}

/** The reverse of `accessPathOf`, for a run that was opened; null without an access path */
export const otherRunnerOf = (
  { teamId, friendUserId, messageId }: AccessPath,
  ownerId: number | null,
): OtherRunner | null => (teamId || friendUserId || messageId ? { userId: ownerId, teamId, messageId } : null)

/**
 * The runner whose training and body are shown: the viewer, unless a component further up has called `provideSubject`.
 * What can't be read about other runners is drawn only if `isOwn`.
 */
export interface Subject {
  /** Null for the signed-in runner, unless their run is opened in a message */
  otherRunner: ComputedRef<OtherRunner | null>
  isOwn: ComputedRef<boolean>
  /** What to pass on when a run on this page is opened or sent: `openPage('activity', { id, ...accessPath.value })` */
  accessPath: ComputedRef<AccessPath>
}

const SUBJECT: InjectionKey<Subject> = Symbol('subject')

const isSameRunner = (one: OtherRunner | null, other: OtherRunner | null) =>
  one?.userId === other?.userId &&
  (one?.teamId ?? null) === (other?.teamId ?? null) &&
  (one?.messageId ?? null) === (other?.messageId ?? null)

function subjectOf(who: MaybeRefOrGetter<OtherRunner | null>): Subject {
  const otherRunner = computed<OtherRunner | null>((before = null) => {
    const wanted = toValue(who)
    if (!wanted || isOwner(wanted)) return null
    return isSameRunner(before, wanted) ? before : wanted
  })
  return {
    otherRunner,
    isOwn: computed(() => otherRunner.value === null),
    accessPath: computed(() => accessPathOf(otherRunner.value)),
  }
}
const OWN = subjectOf(null)

/**
 * Call it once, at the top of a page that shows somebody's training: everything below that reads training asks it whose
 * training that is, and through which team, friendship or message the viewer may see it.
 */
export function provideSubject(who: MaybeRefOrGetter<OtherRunner | null>): Subject {
  const subject = subjectOf(who)
  provideLocal(SUBJECT, subject)
  return subject
}

export const useSubject = (): Subject => (hasInjectionContext() ? injectLocal(SUBJECT, OWN) : OWN)

// ---- Another runner's records are cached apart from the viewer's own ----

export function keyForSubject(key: readonly unknown[], { otherRunner }: Subject): readonly unknown[] {
  if (!otherRunner.value) return key
  const { userId, teamId = null } = otherRunner.value
  return [...key, { userId, teamId }]
}

/** For a single activity. The key leaves out the owner, who may be unknown until the activity is read. */
export const activityKeyForSubject = (
  key: readonly unknown[],
  { otherRunner }: Subject,
): readonly unknown[] =>
  otherRunner.value
    ? [...key, { teamId: otherRunner.value.teamId ?? null, messageId: otherRunner.value.messageId ?? null }]
    : key

/** Keeps the last known value until a new one has loaded, unless `otherRunner` has changed */
export function keepLastKnown<T>({ otherRunner }: Subject, known: () => T | undefined) {
  let whose = otherRunner.value
  return computed<T | undefined>((last) => {
    const isSame = whose === otherRunner.value
    whose = otherRunner.value
    return known() ?? (isSame ? last : undefined)
  })
}
