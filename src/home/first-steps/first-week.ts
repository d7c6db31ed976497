import { computed } from 'vue'
import { askCoach, openView } from '@/lib/navigation'
import { isWeekYoung } from '../today/opportunity'
import { weeklyPlanPrompt } from '../today/questions'
import type { Week } from '../today/week'

/** The first plan: of this week while there is something left of it, else of a season. */
export const useFirstPlan = ({ today, week }: Week) =>
  computed(() =>
    isWeekYoung(today.value)
      ? { action: '帮我排一周', open: () => askCoach(weeklyPlanPrompt(week.value)) }
      : { action: '制定课表', open: () => openView('training', { focus: 'plan' }) },
  )
