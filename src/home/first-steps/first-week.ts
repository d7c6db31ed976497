import { computed } from 'vue'
import { askCoach, openView } from '@/lib/navigation'
import { isWeekYoung } from '../today/opportunity'
import { weeklyPlanPrompt } from '../today/questions'
import type { Week } from '../today/week'

/** The first plan: of this week while there is something left of it, else of a season. */
export const useFirstPlan = ({ today, week }: Week) =>
  computed(() => {
    if (!isWeekYoung(today.value))
      return { action: '制定课表', open: () => openView('training', { focus: 'plan' }) }
    const words = '帮我排一周'
    return {
      action: words,
      open: () => askCoach(weeklyPlanPrompt(week.value), { words }),
    }
  })
