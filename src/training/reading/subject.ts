import { injectLocal, provideLocal } from '@vueuse/core'
import { computed, hasInjectionContext, toValue, type ComputedRef, type InjectionKey } from 'vue'
import type { MaybeRefOrGetter } from 'vue'
import { runnerId } from '@/lib/session'

/** Whose training and body a page shows. It says so once, at its top; whatever stands on it asks here. */
export interface Subject {
  /** Null for the signed-in runner */
  userId: ComputedRef<number | null>
  isOwn: ComputedRef<boolean>
}

const SUBJECT: InjectionKey<Subject> = Symbol('subject')

function subjectOf(id: MaybeRefOrGetter<number | null>): Subject {
  const userId = computed(() => (toValue(id) === runnerId.value ? null : toValue(id)))
  return { userId, isOwn: computed(() => userId.value === null) }
}
const OWN = subjectOf(null)

export function provideSubject(userId: MaybeRefOrGetter<number | null>): Subject {
  const subject = subjectOf(userId)
  provideLocal(SUBJECT, subject)
  return subject
}

export const useSubject = (): Subject => (hasInjectionContext() ? injectLocal(SUBJECT, OWN) : OWN)

/** What is read of somebody else is held apart from the runner's own. */
export const keyOf = (key: readonly unknown[], { userId }: Subject): readonly unknown[] =>
  userId.value ? [...key, userId.value] : key
