/*
 * Derives the texts, label and suggested questions of the docked coach from the request that
 * opened him. `request` is a getter, so they follow when another subject is opened. An activity is
 * read by its id; until its data is there, the label comes from the request and no activity
 * questions are offered.
 */
import { computed } from 'vue'
import { isStrengthConditioning } from '@/activity/model/view-model'
import { activityTitle } from '@/training/activity/title'
import type { CoachContextRef } from '@/lib/api/chat'
import { monthDayLabel } from '@/lib/time'
import { dayOfActivity, useActivity, type Activity } from '@/training/reading'
import type { DockRequest } from './open'

const TEXTS: Partial<Record<CoachContextRef['kind'], { intro: string; placeholder: string }>> = {
  ACTIVITY: { intro: '直接问这次训练', placeholder: '问这次训练…' },
  PLAN_SESSION: { intro: '直接问课表这一节', placeholder: '问这一节…' },
}
const OTHER_TEXTS = { intro: '', placeholder: '想问什么' }

const SESSION_STARTERS = ['讲讲这节课的安排思路', '主课配速该跑多少', '按我的情况改一下细节']

/**
 * A missing or zero average heart rate swaps the heart rate question for one about the recorded
 * training volume.
 */
function activityStarters({ trainResult, summary }: Activity): string[] {
  if (!isStrengthConditioning(trainResult)) return ['这次练得怎么样', '配速和心率稳不稳', '和计划比差在哪']
  return ['这次练得怎么样', summary?.avgBPM ? '心率稳不稳' : '这次记录了哪些训练量', '下次怎么调整']
}

/** What he is asked about, and what one could ask of it */
export function useDockSubject(request: () => DockRequest) {
  const about = () => request().about
  const { data: activity } = useActivity(() => about().trainResultId ?? null)
  return {
    texts: computed(() => TEXTS[about().kind] ?? OTHER_TEXTS),
    label: computed(() => {
      if (!activity.value) return request().label ?? ''
      return ['我', monthDayLabel(dayOfActivity(activity.value)), activityTitle(activity.value)].join(' · ')
    }),
    starters: computed(() => {
      // Tested before the activity, so a plan session gets its own questions whether or not an
      // activity was read.
      if (about().kind === 'PLAN_SESSION') return SESSION_STARTERS
      return activity.value ? activityStarters(activity.value) : []
    }),
  }
}
