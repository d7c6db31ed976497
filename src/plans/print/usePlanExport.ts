import { computed } from 'vue'
import type { ExportResult } from '@/capture/hand-over'
import { useExport } from '@/capture/useExport'
import { useToday } from '@/lib/account/clock'
import { daysBetween, isDateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { isDark } from '@/ui'
import type { PlanOnShow } from '../page/plan-on-show'
import { planDayKey } from '@/training/plan/weeks'
import type { ExportOption } from './export-options'
import { planTitle } from './words'

const LONGEST_CALENDAR = 365

function toastResult(handedOver: ExportResult, { saved, opened }: ExportOption, message: string | undefined) {
  // The runner has already been told.
  if (handedOver === 'refused') return
  if (message) toast.success(message)
  else if (handedOver === null) toast.message('已取消')
  else if (handedOver === 'mini-program') toast.success('已发送至小程序')
  else toast.success(handedOver === 'download' ? saved : opened)
}

/** Makes a file of the plan, and saves or shares it in the way that the device allows. */
export function usePlanExport(plan: () => PlanOnShow) {
  const today = useToday()
  const { run, ...work } = useExport()

  /** From the first session to the last */
  const span = computed(() => {
    const days = plan()
      .weeks.flatMap(({ days: all }) => all.filter(({ sessions }) => sessions?.length).map(planDayKey))
      .filter(isDateKey)
      .sort()
    return days.length ? { from: days[0]!, to: days.at(-1)! } : null
  })
  const isTooLong = ({ from, to }: { from: string; to: string }) => daysBetween(from, to) > LONGEST_CALENDAR

  async function take(option: ExportOption) {
    if (!span.value || (option.isCalendar && isTooLong(span.value))) {
      toast.error(option.empty)
      return
    }
    const { id, skeleton, weeks, weekCount } = plan()
    const whole = { ...skeleton, id, weeks, weekCount }
    try {
      // Loaded first: once its work has ended, `run` no longer notices that the runner signs out.
      const { saveFile, shareFile } = await import('@/capture/hand-over')
      const made = await run((request) =>
        option.make(whole, { today: today.value, isDark: isDark.value, ...request }),
      )
      if (!made) return
      const handOver = option.isShared ? shareFile : saveFile
      toastResult(await handOver(made.file, made.name, planTitle(whole)), option, made.told)
    } catch (failure) {
      console.error('The plan can’t be exported', failure)
      toast.error(option.failed)
    }
  }

  return { span, take, ...work }
}
