import { appleHealthApi } from '@/lib/api/devices'
import { dataOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { isIosApp, nativePlugins } from '@/lib/host/native'
import type { HealthRange } from '@/lib/host/native/plugins'

/** Uploads workouts and daily values from the iPhone's health records. */

export interface AppleHealthSyncResult {
  /** Workouts on the phone, within the days that were read */
  found: number
  imported: number
  skipped: number
  failed: number
  /** The highest of three counts: days with sleep, with resting heart rate and with HRV values */
  healthDays: number
}

const ONE_DAY_MS = 86_400_000
const FULL_DAYS = 90
const USUAL_DAYS = 14

let available: Promise<boolean> | null = null
/** Checked once per page load; always false outside the iPhone app */
export const isAppleHealthAvailable = (): Promise<boolean> =>
  (available ??= isIosApp()
    ? nativePlugins()
        .then(({ AppleHealth }) => AppleHealth.isAvailable())
        .then((answer) => answer.available === true)
        .catch(() => false)
    : Promise.resolve(false))

export async function bindAppleHealth() {
  const { AppleHealth } = await nativePlugins()
  await AppleHealth.requestAuthorization()
  return unwrapEnvelope(await appleHealthApi.bind())
}

export const appleHealthWorkoutWindow = (now: number, full: boolean): HealthRange => ({
  startTimeMillis: now - (full ? FULL_DAYS : USUAL_DAYS) * ONE_DAY_MS,
  endTimeMillis: now,
})

/** Begins at noon, so that the first night is complete. */
export function appleHealthDailyWindow(now: number, full: boolean): HealthRange {
  const { startTimeMillis, endTimeMillis } = appleHealthWorkoutWindow(now, full)
  return { startTimeMillis: new Date(startTimeMillis).setHours(12, 0, 0, 0), endTimeMillis }
}

/** A usual sync covers the last two weeks, so after a longer pause it would miss some days. */
export const needsFullSync = (lastSyncedAt: string | null | undefined, now = Date.now()) =>
  !lastSyncedAt || !(now - Date.parse(lastSyncedAt) <= (USUAL_DAYS - 1) * ONE_DAY_MS)

type UploadResult = 'imported' | 'skipped' | 'failed'

async function uploadWorkout(uuid: string): Promise<UploadResult> {
  try {
    const { AppleHealth } = await nativePlugins()
    const { workout } = await AppleHealth.queryWorkoutDetail({ uuid })
    if (!workout) return 'skipped'
    const { code, data } = await appleHealthApi.uploadWorkout(workout)
    if (code !== 200) return 'failed'
    return data.status === 'imported' ? 'imported' : 'skipped'
  } catch (failure) {
    console.error('Failed to upload Apple Health workout:', uuid, failure)
    return 'failed'
  }
}

async function uploadDaily(range: HealthRange): Promise<number> {
  try {
    const { AppleHealth } = await nativePlugins()
    const { code, data } = await appleHealthApi.uploadDaily(await AppleHealth.queryDailyHealth(range))
    if (code !== 200 || !data) return 0
    return Math.max(data.sleepDays ?? 0, data.restingHeartRateDays ?? 0, data.hrvDays ?? 0)
  } catch (failure) {
    console.error('Failed to upload Apple Health daily data:', failure)
    return 0
  }
}

async function syncAppleHealth(full: boolean): Promise<AppleHealthSyncResult> {
  const now = Date.now()
  const { AppleHealth } = await nativePlugins()
  const { workouts } = await AppleHealth.queryWorkouts(appleHealthWorkoutWindow(now, full))
  const plan = await dataOf(
    appleHealthApi.planWorkouts(
      workouts.map(({ uuid, startTimeMillis, source }) => ({
        uuid,
        startTimeMillis,
        sourceBundleId: source?.bundleId,
      })),
    ),
  )
  const counts: Record<UploadResult, number> = { imported: 0, skipped: plan.skipped.length, failed: 0 }
  // One after the other, because each may be large.
  for (const uuid of plan.upload) counts[await uploadWorkout(uuid)] += 1
  return {
    found: workouts.length,
    ...counts,
    healthDays: await uploadDaily(appleHealthDailyWindow(now, full)),
  }
}

let running: Promise<AppleHealthSyncResult> | null = null
/** One sync at a time; a second call gets the result of the first. */
export const runAppleHealthSync = (full: boolean): Promise<AppleHealthSyncResult> =>
  (running ??= syncAppleHealth(full).finally(() => {
    running = null
  }))

export function formatAppleHealthSyncSummary({ found, imported, failed, healthDays }: AppleHealthSyncResult) {
  if (!found && !healthDays)
    return '没有读到健康数据。请到「设置 → 健康 → 数据访问与设备 → Strivon」确认读取权限。'
  const parts = [
    imported && `新增 ${imported} 条训练`,
    failed && `${failed} 条没传上，下次同步会再试`,
    healthDays && `更新了 ${healthDays} 天的睡眠与心率数据`,
  ].filter(Boolean)
  return parts.length ? `同步完成：${parts.join('，')}。` : '已是最新，没有新的训练。'
}
