/*
 * Offers the plan as a picture, a calendar file, a page or a PDF, and passes the result to the
 * device. A caller names one of these ways to `take`, which checks `span`, lets `run` carry out
 * the way's `make`, hands the file on to be saved or shared, and leaves the closing toast to
 * `tell`. The modules that build the files are imported when a way is taken, so that a runner who
 * exports nothing doesn't load them through here.
 */
import { computed } from 'vue'
import type { HandedOver } from '@/export/capture/hand-over'
import type { LongWork } from '@/export/capture/page'
import { useExport } from '@/export/capture/useExport'
import { useToday } from '@/lib/account/clock'
import type { PlanSkeleton } from '@/lib/api/plan-skeleton'
import { daysBetween, isDateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { isDark } from '@/ui'
import { planDayKey } from '../weeks'

interface Made {
  file: Blob
  name: string
  /** What the runner reads in the end, however it went */
  told?: string
}

interface Way {
  make: (asked: LongWork) => Promise<Made>
  /**
   * Chooses `shareFile` over `saveFile`; left out, the file is saved.
   */
  isShared?: boolean
  /** A calendar has room for a year. */
  isCalendar?: boolean
  empty: string
  failed: string
  saved: string
  opened: string
}

/**
 * Compared with the days between the first and last session; a difference of exactly 365 still
 * passes.
 */
const LONGEST_CALENDAR = 365

/** The plan as files, each made when it is wanted, and handed to whatever the device has for them. */
export function useTakeAlong(plan: () => PlanSkeleton, planId: () => number) {
  const today = useToday()
  const { run, ...work } = useExport()

  // Days without sessions are left out, so rest at either end doesn't lengthen the span. Date keys
  // sort as text in the order of time; with no session at all the result is null.
  const span = computed(() => {
    const days = plan()
      .weeks.flatMap(({ days: all }) => all.filter(({ sessions }) => sessions?.length).map(planDayKey))
      .filter(isDateKey)
      .sort()
    return days.length ? { from: days[0]!, to: days.at(-1)! } : null
  })

  const ways = {
    picture: {
      make: async (asked) =>
        (await import('./plan-calendar')).planPicture(plan(), today.value, isDark.value, asked),
      isShared: true,
      isCalendar: true,
      empty: '暂无可分享的课表',
      failed: '图片生成失败，请重试',
      saved: '图片已下载',
      opened: '已打开分享面板',
    },
    file: {
      make: async () => (await import('./calendar-file')).planCalendarFile(plan(), planId()),
      empty: '暂无可下载的课表',
      failed: '下载失败，请检查权限后重试',
      saved: '课表文件已下载',
      opened: '已打开分享面板',
    },
    page: {
      make: async (asked) => (await import('./plan-calendar')).planPage(plan(), planId(), today.value, asked),
      isCalendar: true,
      empty: '暂无可导出的课表',
      failed: '导出失败，请检查权限后重试',
      saved: '',
      opened: '',
    },
    paper: {
      make: async (asked) => (await import('./printed-plan')).planPdf(plan(), today.value, asked),
      empty: '暂无可下载的课表',
      failed: 'PDF 生成失败，请重试',
      saved: '课表 PDF 已下载',
      opened: '课表 PDF 已生成',
    },
  } satisfies Record<string, Way>

  function tell(way: HandedOver, { saved, opened }: Way, told: string | undefined) {
    // The mini-program has said so itself.
    if (way === 'refused') return
    // A message from `make` comes before the outcome of the hand-over, so it is shown even if the
    // runner cancels.
    if (told) toast.success(told)
    else if (way === null) toast.message('已取消')
    else if (way === 'mini-program') toast.success('已发送至小程序')
    else toast.success(way === 'download' ? saved : opened)
  }

  async function take(name: keyof typeof ways) {
    // The annotation widens the entry to `Way`: `satisfies` keeps the exact type of each entry,
    // and some have no `isShared` or `isCalendar` to read.
    const way: Way = ways[name]
    // A null span leaves both undefined, which the next condition catches.
    const { from, to } = span.value ?? {}
    if (!from || !to || (way.isCalendar && daysBetween(from, to) > LONGEST_CALENDAR)) {
      toast.error(way.empty)
      return
    }
    try {
      const made = await run(way.make)
      // Work that yields nothing ends here without a toast.
      if (!made) return
      const { saveFile, shareFile } = await import('@/export/capture/hand-over')
      const leave = way.isShared ? shareFile : saveFile
      tell(await leave(made.file, made.name, made.name), way, made.told)
    } catch (failure) {
      console.error('The plan cannot be taken along', failure)
      toast.error(way.failed)
    }
  }

  return { span, take, ...work }
}
