import { worldPart } from './world.ts'

interface TelemetryEvent {
  clientEventId: string
  name: string
  [field: string]: unknown
}

/** The usage measurements that clients send */
export const telemetry = worldPart('telemetry', () => ({
  config: { enabled: true, sampleRate: 1 },
  /** By `clientEventId`, because a batch is sent again if its answer was lost */
  events: new Map<string, TelemetryEvent>(),
}))

const MAX_EVENTS = 100

const isEvent = (entry: unknown): entry is TelemetryEvent => {
  const { clientEventId, name } = (entry ?? {}) as Partial<TelemetryEvent>
  return typeof clientEventId === 'string' && typeof name === 'string'
}

export const areEvents = (entries: unknown): entries is TelemetryEvent[] =>
  Array.isArray(entries) && entries.length <= MAX_EVENTS && entries.every(isEvent)
