import { computed } from 'vue'
import { askCoach, openView } from '@/lib/navigation'
import { isEarlyInWeek } from '../today/opportunity'
import { weeklyPlanPrompt } from '../today/questions'
import { useWaitingPlan } from '../today/waiting-plan'
import type { Week } from '../today/week'

/** Offers a plan that waits for the runner, else one for this week if enough of it is left, else a longer one. */
export function useFirstPlan({ today, week }: Week) {
  const { plan: waiting } = useWaitingPlan()
  return computed(() => {
    if (waiting.value) return { ...waiting.value, isWaiting: true }
    const none = { title: '本周还没排训练', line: '可排一周或录入已有安排', isWaiting: false }
    if (!isEarlyInWeek(today.value))
      return { ...none, action: '制定课表', open: () => openView('training', { focus: 'plan' }) }
    return { ...none, action: '帮我排一周', open: () => askCoach(weeklyPlanPrompt(week.value)) }
  })
}
