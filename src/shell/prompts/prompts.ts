import { defineAsyncComponent, type Component, type Ref } from 'vue'
import { useFeelingCheck } from '@/activity/feeling/useFeelingCheck'
import { useNewBest } from '@/home/bests/useNewBest'
import { useDigest } from '@/inbox/useDigest'
import { useRatingPrompt } from '@/plans/rating/rating'
import { useProfileReview } from '@/profile/review/useProfileReview'
import { usePlanMatchPrompt } from '@/records/plan-match/usePlanMatchPrompt'
import { useSettingsConfirmation } from '@/settings/confirm/useSettingsConfirmation'

interface Prompt {
  /** What the prompt is about. Null if there is nothing to show, or if it was answered elsewhere. */
  due: Readonly<Ref<unknown>>
  onShow?: () => void
  /** Called when the dialog emits `close` */
  onClose: () => void
}

interface PromptRow {
  /** `isEngaged`: the runner is in the middle of an answer, so the question must stay. */
  usePrompt: (isEngaged: Readonly<Ref<boolean>>) => Prompt
  /** Gets `due` as its prop `prompt` while it is open, otherwise null. Emits `close`, and may emit `engaged`. */
  dialog: Component
}

/** What the app asks or announces by itself on the home view. The first that is due is shown. Rooms add their rows. */
export const PROMPTS: readonly PromptRow[] = [
  {
    usePrompt: useNewBest,
    dialog: defineAsyncComponent(() => import('@/home/bests/PersonalBestMoment.vue')),
  },
  {
    usePrompt: useDigest,
    dialog: defineAsyncComponent(() => import('@/inbox/DigestPrompt.vue')),
  },
  {
    usePrompt: usePlanMatchPrompt,
    dialog: defineAsyncComponent(() => import('@/records/plan-match/PlanMatchPrompt.vue')),
  },
  {
    usePrompt: useFeelingCheck,
    dialog: defineAsyncComponent(() => import('@/activity/feeling/FeelingCheckDialog.vue')),
  },
  {
    usePrompt: useSettingsConfirmation,
    dialog: defineAsyncComponent(() => import('@/settings/confirm/SettingsConfirmDialog.vue')),
  },
  {
    usePrompt: useProfileReview,
    dialog: defineAsyncComponent(() => import('@/profile/review/TrainingReminderDialog.vue')),
  },
  {
    usePrompt: useRatingPrompt,
    dialog: defineAsyncComponent(() => import('@/plans/rating/PlanRatingDialog.vue')),
  },
]
