/** How loud it is, while somebody speaks */

const SAMPLES = 256
const SILENCE = 128
const GAIN = 2.2

export interface VoiceMeter {
  /** From 0 to 1 */
  read: () => number
  close: () => void
}

/** Null where the platform can't tell: the recording goes on without. */
export function openMeter(stream: MediaStream): VoiceMeter | null {
  try {
    const context = new AudioContext()
    const analyser = context.createAnalyser()
    analyser.fftSize = SAMPLES
    context.createMediaStreamSource(stream).connect(analyser)
    // After the question for the permission some browsers wait to be told.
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
