export const VOICE_MAX_MS = 60_000
const SHORTEST_MS = 800
const CHUNK_MS = 250
const TYPES = ['audio/webm;codecs=opus', 'audio/mp4', 'audio/aac', 'audio/webm', 'audio/ogg;codecs=opus']

export interface VoiceRecording {
  blob: Blob
  durationMs: number
  /** May include parameters such as `codecs`, which the blob's own type lacks */
  mimeType: string
}

export const canRecordVoice = () =>
  typeof window !== 'undefined' &&
  typeof MediaRecorder !== 'undefined' &&
  Boolean((navigator.mediaDevices as MediaDevices | undefined)?.getUserMedia)

/** Empty if the browser has to choose the type */
export function pickRecorderMimeType(
  isSupported = (type: string) => MediaRecorder.isTypeSupported(type),
): string {
  try {
    return TYPES.find(isSupported) ?? ''
  } catch {
    return ''
  }
}

export function voiceFileName(mimeType: string): string {
  if (/mp4|aac/.test(mimeType)) return 'voice-input.m4a'
  return mimeType.includes('ogg') ? 'voice-input.ogg' : 'voice-input.webm'
}

/** Records the runner's voice once. The microphone is off before `start` and after the end. */
export class VoiceRecorder {
  readonly #onEnded: (recording: VoiceRecording | null) => void
  #stream: MediaStream | null = null
  #recorder: MediaRecorder | null = null
  #startedAt = 0
  #durationMs = 0
  #clock: ReturnType<typeof setTimeout> | undefined
  #isCancelled = false
  #recording: Promise<VoiceRecording | null> = Promise.resolve(null)

  /**
   * `onEnded` is called when the recording ends: by `stop`, after a minute, or because the device took the microphone
   * away. After `cancel` it isn't called.
   */
  constructor(onEnded: (recording: VoiceRecording | null) => void = () => {}) {
    this.#onEnded = onEnded
  }

  get mediaStream() {
    return this.#stream
  }
  get elapsedMs() {
    return this.#startedAt ? Date.now() - this.#startedAt : 0
  }

  /** Throws if the runner refuses the microphone, or the device can't record. */
  async start() {
    const audio = { echoCancellation: true, noiseSuppression: true }
    this.#stream = await navigator.mediaDevices.getUserMedia({ audio })
    // `cancel` may have been called before the permission was given.
    if (this.#isCancelled) return this.#release()
    try {
      this.#record(this.#stream)
    } catch (failure) {
      this.#release()
      throw failure
    }
  }

  #record(stream: MediaStream) {
    const wanted = pickRecorderMimeType()
    const recorder = new MediaRecorder(stream, wanted ? { mimeType: wanted } : {})
    const chunks: Blob[] = []
    recorder.addEventListener('dataavailable', ({ data }) => {
      if (data.size) chunks.push(data)
    })
    this.#recording = new Promise((resolve) => {
      recorder.addEventListener('stop', () => {
        const durationMs = this.#durationMs || Math.min(VOICE_MAX_MS, this.elapsedMs)
        const mimeType = recorder.mimeType || wanted || 'audio/webm'
        const blob = new Blob(chunks, { type: mimeType.split(';')[0] })
        this.#release()
        resolve(durationMs >= SHORTEST_MS && blob.size ? { blob, durationMs, mimeType } : null)
      })
    })
    recorder.start(CHUNK_MS)
    this.#recorder = recorder
    this.#startedAt = Date.now()
    this.#clock = setTimeout(() => void this.stop(), VOICE_MAX_MS)
    void this.#recording.then((recording) => {
      if (!this.#isCancelled) this.#onEnded(recording)
    })
  }

  /** Null if the recording is too short or empty */
  stop(): Promise<VoiceRecording | null> {
    this.#durationMs ||= Math.min(VOICE_MAX_MS, this.elapsedMs)
    if (this.#recorder?.state === 'recording') this.#recorder.stop()
    return this.#recording
  }

  /** Drops whatever was said. */
  cancel() {
    this.#isCancelled = true
    if (this.#recorder?.state === 'recording') this.#recorder.stop()
    this.#release()
  }

  #release() {
    clearTimeout(this.#clock)
    for (const track of this.#stream?.getTracks() ?? []) track.stop()
    this.#stream = null
    this.#recorder = null
    this.#startedAt = 0
  }
}
