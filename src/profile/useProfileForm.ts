import { computed, ref, shallowRef, watch } from 'vue'
import { useHealthSync } from '@/devices/binding-reads'
import { useToday } from '@/lib/account/clock'
import { businessCodeOf, dataOf } from '@/lib/requests/envelope'
import { athleteProfileApi, profileKey, type AthleteProfile } from '@/lib/api/profile'
import { cacheAnswer, useRead } from '@/lib/requests/read'
import { useForm } from '@/lib/form'
import { formatTimeText } from '@/training/inputs/time-parts'
import { invalidateTraining } from '@/training/reading'
import { normalizeThresholdState } from '@/training/zones/anchors'
import {
  ANCHOR_FIELDS,
  buildProfilePayload,
  emptyProfileForm,
  personalBestFieldOf,
  profileFormOf,
  type ProfileField,
} from './form'
import { mergeProfileForms } from './merge'
import { watchBrandOf } from './options'
import { PROFILE_ERROR_TEXTS, PROFILE_REFUSALS, profileMistakes } from './rules'

export type ProfileForm = ReturnType<typeof useProfileForm>

/** The runner's profile while it is being edited. Reading it again never overwrites what was typed. */
export function useProfileForm() {
  const today = useToday()
  const {
    data: profile,
    error,
    isFetching,
    refetch,
  } = useRead(profileKey, athleteProfileApi.getCurrentProfile, { mayBeNone: true })
  // The cached profile may be hours old.
  if (profile.value) void refetch()

  const { data: watches } = useHealthSync()
  /** If the runner hasn't chosen a watch brand, the form shows that of their bound watch. */
  function formOf(answer: AthleteProfile | null | undefined) {
    const read = profileFormOf(answer ?? {}, today.value)
    return {
      ...read,
      watchBrand: read.watchBrand || watchBrandOf(watches.value?.map(({ provider }) => provider) ?? []),
    }
  }

  const edited = useForm('profile', emptyProfileForm(), { merge: mergeProfileForms })
  const form = edited.values
  const stored = computed(() => formOf(profile.value))
  watch([profile, watches], () => profile.value && edited.follow(stored.value), { immediate: true })
  const isUnread = computed(() => Boolean(error.value) || profile.value === null)

  /** What is missing to calculate paces, in the service's words if it sends any */
  const anchorHint = computed(
    () => normalizeThresholdState(profile.value)?.evidenceGapFact ?? '填 1 项 1500 米及以上全力成绩即可推算',
  )

  // ---- What is wrong ----

  const isChecked = ref(false)
  const mistakes = computed(() => (isChecked.value ? profileMistakes(form, stored.value, today.value) : {}))
  watch(mistakes, (found) => {
    if (!Object.keys(found).length) isChecked.value = false
  })

  /** The service's refusal of one field, shown only while the field still has the refused value */
  const refusal = shallowRef<{ field: ProfileField; value: string; message: string } | null>(null)
  const refused = computed(() => {
    const last = refusal.value
    return last && form[last.field] === last.value ? last : null
  })

  const errorOf = (field: string) =>
    mistakes.value[field] ?? (refused.value?.field === field ? refused.value.message : undefined)
  /** The fields with a mistake, and the one that the service refused */
  const wrongFields = computed(() => [
    ...Object.keys(mistakes.value),
    ...(refused.value ? [refused.value.field] : []),
  ])

  // ---- Saving ----

  const { write, isSending, problem } = edited.useWrite(athleteProfileApi.upsertCurrentProfile, {
    failed: '训练档案保存失败',
    texts: PROFILE_ERROR_TEXTS,
    quiet: true,
    needsRecord: 'empty-athlete-profile-response',
    /** The coach or another device may have changed the profile since. */
    async overLatest() {
      const data = await dataOf(athleteProfileApi.getCurrentProfile())
      const isSettled = data && (await edited.resolveConflicts(formOf(data)))
      return isSettled ? [buildProfilePayload(form, data)] : null
    },
    onFailed(failure) {
      const code = businessCodeOf(failure)
      const field = PROFILE_REFUSALS[code]?.field
      // The refused time is for a distance that the form doesn't have.
      if (!field && code.startsWith('invalid-personal-best-')) problem.value = '这个距离的成绩不合理'
      if (!field) return
      const value = form[field]
      const shown = personalBestFieldOf(field) && formatTimeText(value, 'duration', true)
      const message = shown ? `${problem.value}：现在是「${shown}」，请重新填` : problem.value
      refusal.value = { field, value, message }
      problem.value = ''
    },
  })

  /** Returns the stored profile, or null if it wasn't saved. */
  async function save(): Promise<AthleteProfile | null> {
    if (!profile.value || isUnread.value) return null
    refusal.value = null
    problem.value = ''
    isChecked.value = true
    if (wrongFields.value.length) return null
    const answer = await write(buildProfilePayload(form, profile.value))
    if (!answer) return null
    await cacheAnswer(answer.data, ...profileKey)
    void invalidateTraining()
    return answer.data
  }

  return {
    form,
    profile,
    anchorHint,
    isFetching,
    isUnread,
    readAgain: refetch,
    mayClose: edited.mayClose,
    changed: () => edited.changed() as string[],
    /** False if something was typed that would change the service's rating */
    isRated: computed(() =>
      ANCHOR_FIELDS.every((field) => form[field].trim() === stored.value[field].trim()),
    ),
    errorOf,
    wrongFields,
    problem,
    isSending,
    save,
    /** Hides the mistakes that the form found, until the next attempt to save. */
    forgetMistakes() {
      isChecked.value = false
    },
  }
}
