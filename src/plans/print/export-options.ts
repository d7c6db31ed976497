import { CalendarDays, CalendarPlus, Image, Printer } from '@lucide/vue'
import type { Component } from 'vue'
import type { ProgressOptions } from '@/capture/page'
import type { DateKey } from '@/lib/time'
import type { WholePlan } from './words'

/** The forms in which a plan can be exported. The code of each is only loaded when it is used. */

export interface ExportRequest extends ProgressOptions {
  today: DateKey
  isDark: boolean
}

interface Made {
  file: Blob
  name: string
  /** The toast in place of the usual ones, even if the runner cancels saving or sharing */
  told?: string
}

export interface ExportOption {
  label: string
  hint: string
  icon: Component
  make: (plan: WholePlan, request: ExportRequest) => Promise<Made>
  /** Opens the share sheet, if there is one, instead of saving a file */
  isShared?: boolean
  /** Not possible for plans that are longer than a year */
  isCalendar?: boolean
  empty: string
  failed: string
  saved: string
  opened: string
}

export const EXPORT_OPTIONS: readonly ExportOption[] = [
  {
    label: '分享课表',
    hint: '图片',
    icon: Image,
    make: async (...request) => (await import('./plan-calendar')).planPicture(...request),
    isShared: true,
    isCalendar: true,
    empty: '暂无可分享的课表',
    failed: '图片生成失败，请重试',
    saved: '图片已下载',
    opened: '已打开分享面板',
  },
  {
    label: '下载课表文件',
    hint: '.ics',
    icon: CalendarPlus,
    make: async (plan) => (await import('./calendar-file')).planCalendarFile(plan),
    empty: '暂无可下载的课表',
    failed: '下载失败，请检查权限后重试',
    saved: '课表文件已下载',
    opened: '已打开分享面板',
  },
  {
    label: '导出训练日历',
    hint: '网页',
    icon: CalendarDays,
    make: async (...request) => (await import('./plan-calendar')).planHtmlFile(...request),
    isCalendar: true,
    empty: '暂无可导出的课表',
    failed: '导出失败，请检查权限后重试',
    saved: '',
    opened: '',
  },
  {
    label: '下载打印版',
    hint: 'PDF',
    icon: Printer,
    make: async (...request) => (await import('./printed-plan')).planPdf(...request),
    empty: '暂无可下载的课表',
    failed: 'PDF 生成失败，请重试',
    saved: '课表 PDF 已下载',
    opened: '课表 PDF 已生成',
  },
]
