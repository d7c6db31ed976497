import { watch } from 'vue'
import { appleHealthApi } from '@/lib/api/devices'
import { onAppStateChange } from '@/lib/host/native'
import { runnerId } from '@/lib/session'
import { readStored, writeStored } from '@/lib/storage'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { invalidateBinding } from '../binding-reads'
import { isAppleHealthAvailable, needsFullSync, runAppleHealthSync } from './sync'

/** Once Apple Health is bound, syncs it at sign-in and whenever the app is opened, at most every ten minutes. */

const LAST_KEY = 'klvr.apple-health.last-auto-sync-at'
const PAUSE_MS = 600_000

/** Also due if the stored time can't be right */
export const isAppleHealthAutoSyncDue = (now: number, lastAt: number | null) =>
  lastAt === null || !Number.isFinite(lastAt) || lastAt > now || now - lastAt >= PAUSE_MS

export function lastAppleHealthAutoSyncAt(): number | null {
  const stored = readStored(LAST_KEY)
  return stored === null ? null : Number(stored)
}

export async function autoSyncAppleHealth() {
  try {
    const now = Date.now()
    if (!(await isAppleHealthAvailable()) || !isAppleHealthAutoSyncDue(now, lastAppleHealthAutoSyncAt()))
      return null
    const { code, data } = await appleHealthApi.getStatus()
    if (code !== 200 || !data?.bound) return null
    // Stored before the sync, so that a failed one isn't repeated at once.
    writeStored(LAST_KEY, String(now))
    return await runAppleHealthSync(needsFullSync(data.lastSyncedAt))
  } catch (failure) {
    console.error('Apple Health auto sync failed:', failure)
    return null
  }
}

async function syncAndTell() {
  if (runnerId.value === null) return
  const result = await autoSyncAppleHealth()
  if (!result) return
  void invalidateBinding('apple-health')
  if (!result.imported) return
  toast.success(`已从 Apple 健康同步 ${result.imported} 条新训练`)
  await invalidateTraining()
}

export function keepAppleHealthSynced() {
  watch(runnerId, syncAndTell, { immediate: true })
  void onAppStateChange((isActive) => {
    if (isActive) void syncAndTell()
  })
}
