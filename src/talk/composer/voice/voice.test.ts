/*
 * Drives the voice input through a mounted host component, with a simulated recorder, microphone
 * and clock. `press` starts the voice input and leaves it waiting for the permission, which a test
 * grants by calling `allow`; moving the fake clock on then decides how long somebody has spoken.
 * Transcripts and error messages land in the same `texts`, so one comparison shows what the runner
 * gets. The last tests check the pure helpers for file names and text.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pickRecorderMimeType, voiceFileName } from './recorder'
import { useVoiceInput, type Transcriber } from './useVoiceInput'
import { appendTranscript } from './voice-text'

/** Stands in for the browser's recorder, and has always heard something. */
class Recorder extends EventTarget {
  static isTypeSupported = (type: string) => type === 'audio/mp4'
  state = 'inactive'
  mimeType = 'audio/mp4;codecs=mp4a'
  start() {
    this.state = 'recording'
  }
  stop() {
    this.state = 'inactive'
    // The data has to arrive before `stop`, whose listener builds the blob from the chunks so far;
    // the other way round, every recording would be empty and refused.
    this.dispatchEvent(Object.assign(new Event('dataavailable'), { data: new Blob(['…']) }))
    this.dispatchEvent(new Event('stop'))
  }
}

const track = { stop: vi.fn<() => void>() }
let allow: () => void
const transcribe = vi.fn<Transcriber['transcribe']>(async () => '配速')

beforeEach(() => {
  // The fake clock also drives `Date.now`, from which the recorder takes the duration.
  vi.useFakeTimers()
  vi.stubGlobal('MediaRecorder', Recorder)
  const getUserMedia = () =>
    new Promise((resolve) => {
      // Each request for the microphone replaces `allow`, so it answers only the latest one.
      allow = () => resolve({ getTracks: () => [track] })
    })
  Object.defineProperty(navigator, 'mediaDevices', { configurable: true, value: { getUserMedia } })
  transcribe.mockClear()
  track.stop.mockClear()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

async function press() {
  const texts: string[] = []
  let voice!: ReturnType<typeof useVoiceInput>
  const host = mount({
    setup() {
      const collect = (text: string) => void texts.push(text)
      voice = useVoiceInput({ transcribe, mayListen: async () => true, onText: collect, onError: collect })
      return () => null
    },
  })
  void voice.start()
  // Lets `mayListen` resolve, so that the microphone has been requested and `allow` is set.
  await flushPromises()
  return { voice, host, texts }
}

test('a runner who cancels or leaves while the browser still asks for permission isn’t recorded', async () => {
  for (const leave of ['cancel', 'unmount'] as const) {
    const { voice, host, texts } = await press()
    if (leave === 'cancel') voice.cancel()
    else host.unmount()
    allow()
    await flushPromises()
    // When the runner left, there was no stream to stop yet. The track is stopped once the late
    // permission delivers it.
    expect(track.stop).toHaveBeenCalledOnce()
    expect([voice.state.value, texts]).toEqual(['idle', []])
    track.stop.mockClear()
  }
  // Longer than the minute after which a running recording would stop by itself and be
  // transcribed.
  await vi.advanceTimersByTimeAsync(70_000)
  expect(transcribe).not.toHaveBeenCalled()
})

test.each([
  ['half a second of speech is refused as too short', 500, ['说话时间太短'], []],
  ['two seconds of speech become text', 2000, ['配速'], [['audio/mp4', 'voice-input.m4a']]],
  ['speech of over a minute becomes text, too', 61_000, ['配速'], [['audio/mp4', 'voice-input.m4a']]],
])('speaking into the composer: %s', async (_, ms, heard, uploads) => {
  const { voice, texts } = await press()
  allow()
  await flushPromises()
  expect(voice.state.value).toBe('recording')
  await vi.advanceTimersByTimeAsync(ms)
  voice.stop()
  // A second stop must neither change the duration nor upload twice. After 61 seconds even the
  // first finds nothing to do, as the recording ended at 60.
  voice.stop()
  await flushPromises()
  expect(texts).toEqual(heard)
  expect(transcribe.mock.calls.map(([{ type }, name]) => [type, name])).toEqual(uploads)
  expect(track.stop).toHaveBeenCalled()
})

test('a recording’s file name fits its audio format', () => {
  expect(pickRecorderMimeType(() => false)).toBe('')
  expect(['audio/ogg;codecs=opus', 'audio/aac', ''].map(voiceFileName)).toEqual([
    'voice-input.ogg',
    'voice-input.m4a',
    'voice-input.webm',
  ])
})

test.each([
  ['跑步', ' 配速 ', '跑步 配速'],
  ['跑步\n', '配速', '跑步\n配速'],
  ['   ', '配速', '配速'],
  ['跑步 ', ' ', '跑步 '],
])('typed %j and spoken %j become %j', (typed, spoken, value) => {
  expect(appendTranscript(typed, spoken)).toEqual({ value, caret: value.length })
})
