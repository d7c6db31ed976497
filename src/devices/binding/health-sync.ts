/*
 * Turns a source's sync state into one line by building the texts for the known states and picking
 * one. `noDataText` handles the state that needs the dates compared with today.
 */
import type { HealthSyncStatus } from '@/lib/api/devices'
import { daysBetween, todayKey } from '@/lib/time'
import { slashDateWithYear } from '@/training/format'

/** Says in one line how current a source's daily health values are; empty if there is nothing to say. */

const RECENT_DAYS = 2

function noDataText({ lastDataDate, lastSleepDate, pulling }: HealthSyncStatus): string {
  // Must come first, as the comparison below needs a date.
  if (!lastDataDate) return '暂无睡眠和心率数据'
  // Data from 2 days ago passes as recent; from 3 days ago it is reported as stopped.
  if (daysBetween(lastDataDate, todayKey()) > RECENT_DAYS)
    return `${slashDateWithYear(lastDataDate)} 以后没有新的健康数据${pulling ? '，正在同步' : ''}`
  return lastSleepDate ? `睡眠 ${slashDateWithYear(lastSleepDate)} 以后就没有了` : '有心率数据，暂无睡眠'
}

export function healthSyncStatusText(status: HealthSyncStatus): string {
  const { state, lastSleepDate, pulling } = status
  const lastSleep = lastSleepDate ? `睡眠最近一晚 ${slashDateWithYear(lastSleepDate)}` : ''
  // Stays empty without a sleep date, so no stray comma is left behind.
  const andLastSleep = lastSleep && `，${lastSleep}`
  // All texts are built on each call, whatever the state, so they have to cope with missing dates.
  const texts: Record<string, string> = {
    OK: lastSleep,
    LAST_NIGHT_PENDING: `${lastSleep || '睡眠还没有'}，昨晚的还没进来${pulling ? '，正在同步' : ''}`,
    FIRST_SYNC_PENDING: `${pulling ? '正在' : '等待'}首次同步睡眠和心率`,
    NO_DATA_FROM_SOURCE: noDataText(status),
    REAUTH_NEEDED: '授权已失效，重新授权后恢复睡眠和心率同步',
    RECONNECT_NEEDED: `授权已失效${andLastSleep}`,
    SCOPE_MISSING: '未勾选睡眠或心率',
    PROVIDER_LIMITED: '名额已满，暂无法同步',
    APP_NOT_OPENED: `打开一次 App 即可同步${andLastSleep}`,
  }
  // An unlisted state gives an empty line instead of an error.
  return texts[state] ?? ''
}
