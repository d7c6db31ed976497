import { CalendarDays, Dumbbell, Footprints, UserRound, Users } from '@lucide/vue'
import type { Component } from 'vue'
import { isStrengthConditioning } from '@/activity/model/view-model'
import type { CoachContextRef } from '@/lib/api/coach'
import type { Activity } from '@/training/reading'

/** A kind of subject that the coach can be asked about */
interface SubjectKind {
  /** Shown above a conversation about such a subject */
  name: string
  icon: Component
  /** `intro` is above the suggested questions, `placeholder` in the composer. */
  intro: string
  placeholder: string
  /** Suggested questions; some depend on the activity, and are missing until it has loaded. */
  questions?: (activity?: Activity) => readonly string[]
}

function activityQuestions(activity?: Activity): readonly string[] {
  if (!activity) return []
  const { trainResult, summary } = activity
  if (!isStrengthConditioning(trainResult)) return ['这次练得怎么样', '配速和心率稳不稳', '和计划比差在哪']
  return ['这次练得怎么样', summary?.avgBPM ? '心率稳不稳' : '这次记录了哪些训练量', '下次怎么调整']
}

const KINDS: Record<CoachContextRef['kind'], SubjectKind> = {
  ACTIVITY: {
    name: '关联训练',
    icon: Footprints,
    intro: '直接问这次训练',
    placeholder: '问这次训练…',
    questions: activityQuestions,
  },
  PLAN_SESSION: {
    name: '课表里的课',
    icon: Dumbbell,
    intro: '直接问课表这一节',
    placeholder: '问这一节…',
    questions: () => ['讲讲这节课的安排思路', '主课配速该跑多少', '按我的情况改一下细节'],
  },
  TEAM: { name: '团队日历', icon: Users, intro: '直接问这个队', placeholder: '问这个队…' },
  TEAM_PLAN: {
    name: '关联训练',
    icon: CalendarDays,
    intro: '直接问这节课',
    placeholder: '问这节课…',
    questions: () => ['这节课大家完成得怎么样', '这节课是怎么安排的'],
  },
  TEAM_MEMBER: {
    name: '关联训练',
    icon: UserRound,
    intro: '直接问这位队友',
    placeholder: '问这位队友…',
    questions: () => ['最近练得怎么样', '这周练了多少'],
  },
}
const OWN = {
  intro: '直接问自己的训练',
  placeholder: '问自己的训练…',
  questions: () => ['我最近练得怎么样', '这周练了多少'],
}
/** For a teammate's activity, which `useSubjectActivity` doesn't load */
const MATES = { questions: () => ['这次练得怎么样', '配速和心率稳不稳', '和我最近同类课比'] }
const OTHER: SubjectKind = { name: '关联训练', icon: Footprints, intro: '', placeholder: '想问什么' }

/** The service may know more kinds. */
export const subjectKind = ({ kind, self, teamId }: CoachContextRef): SubjectKind => ({
  ...((KINDS as Partial<typeof KINDS>)[kind] ?? OTHER),
  ...(kind === 'TEAM_MEMBER' && self && OWN),
  ...(kind === 'ACTIVITY' && teamId && MATES),
})
