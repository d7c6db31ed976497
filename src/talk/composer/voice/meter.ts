/** Measures how loud somebody speaks. */

const SAMPLES = 256
const SILENCE = 128
const GAIN = 2.2

export interface VoiceMeter {
  /** From 0 to 1 */
  read: () => number
  close: () => void
}

/** Null if the browser can't measure the volume; recording works without a meter. */
export function openMeter(stream: MediaStream): VoiceMeter | null {
  try {
    const context = new AudioContext()
    const analyser = context.createAnalyser()
    analyser.fftSize = SAMPLES
    context.createMediaStreamSource(stream).connect(analyser)
    // After asking for permission, some browsers start the context suspended.
    void context.resume().catch(() => {})
    const samples = new Uint8Array(SAMPLES)
    return {
      read() {
        analyser.getByteTimeDomainData(samples)
        const peak = samples.reduce((most, sample) => Math.max(most, Math.abs(sample - SILENCE)), 0)
        return Math.min(1, (peak / SILENCE) * GAIN)
      },
      close: () => void context.close().catch(() => {}),
    }
  } catch {
    return null
  }
}
