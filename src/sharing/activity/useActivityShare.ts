import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import type { TrainResultItem } from '@/lib/api/records'
import { shareApi, type ActivityShareOptions, type ActivityShareSnapshot } from '@/lib/api/shares'
import { useForm } from '@/lib/form'
import { useWrite } from '@/lib/requests/write'
import { defaultShareFields, SHARE_FIELD_KEYS } from '../card/model'

function availableFields({ summary, trainResult }: TrainResultItem): Set<string> {
  const has: Record<string, unknown> = {
    heartRate: Number.isFinite(summary?.avgBPM),
    elevation: Number.isFinite(trainResult.totalElevationGainMeters),
    cadence: Number.isFinite(summary?.avgCadence),
    route: Boolean(summary?.routePolyline),
  }
  return new Set(SHARE_FIELD_KEYS.filter((key) => has[key] ?? true))
}

const TYPING_PAUSE_MS = 300

/**
 * Shares the parts of an activity that the runner has chosen. The service makes a snapshot of these, and every picture
 * is drawn from the snapshot, so that nothing else can be seen.
 */
export function useActivityShare(activity: TrainResultItem) {
  const available = availableFields(activity)
  const fields = ref(defaultShareFields.filter((key) => available.has(key)))
  const choices = reactive({ showName: false, hideRouteEnds: true })
  const words = useForm(`activity-share:${activity.trainResult.id}`, { caption: '' }, { keepsDraft: true })

  /** The last field that is on can't be switched off. */
  function toggleField(key: string) {
    if (!available.has(key)) return
    const others = fields.value.filter((field) => field !== key)
    if (others.length === fields.value.length) fields.value = [...others, key]
    else if (others.length) fields.value = others
  }

  const options = computed((): ActivityShareOptions => {
    const caption = words.values.caption.trim()
    return {
      fields: SHARE_FIELD_KEYS.filter((key) => fields.value.includes(key)),
      ...(caption && { caption }),
      ...choices,
    }
  })

  const { write } = useWrite(shareApi.createOrRefresh<ActivityShareSnapshot>, {
    failed: '生成失败，请重试',
    texts: { 'share-not-supported': '暂不支持分享此记录' },
    needsRecord: true,
  })
  const snapshot = shallowRef<ActivityShareSnapshot | null>(null)
  /** The options with which the snapshot was made */
  let shown = ''
  const isSyncing = ref(false)
  let running: Promise<boolean> | null = null

  /** Sends one request after the other until the snapshot is as the runner has chosen. Returns whether it is. */
  async function bringUpToDate(): Promise<boolean> {
    isSyncing.value = true
    try {
      while (shown !== JSON.stringify(options.value)) {
        const wanted = options.value
        const answer = await write('activity', activity.trainResult.id, wanted)
        if (!answer?.data?.snapshot) return false
        snapshot.value = answer.data.snapshot
        shown = JSON.stringify(wanted)
      }
      return true
    } finally {
      isSyncing.value = false
    }
  }
  const sync = () =>
    (running ??= bringUpToDate().finally(() => {
      running = null
    }))

  void sync()
  watch(options, (now, before, onCleanup) => {
    const pause = setTimeout(sync, now.caption === before.caption ? 0 : TYPING_PAUSE_MS)
    onCleanup(() => clearTimeout(pause))
  })
  // Otherwise, if the dialog closes during the pause, the link would still show what was just removed.
  onScopeDispose(() => snapshot.value && void sync())

  return { available, fields, toggleField, choices, words, options, snapshot, isSyncing, sync }
}
