import { setTimeout as pause } from 'node:timers/promises'
import { COACH_VOICES } from '../../src/coach/voices/coach-voice.ts'
import { hasAgreed } from '../consents.ts'
import { ok, refuse, type Routes } from '../responses.ts'
import { coachBehaviour } from '../coach/behaviour.ts'
import { mentionDirectory } from '../coach/mentions.ts'
import { userIdOf } from '../sign-in-sessions.ts'

const LISTENING = 900
/** Enough for a minute of compressed speech */
const LARGEST_RECORDING = 5 * 2 ** 20

/** Speech input, people to mention to the coach, and the schools of training in whose manner he can answer */
const routes: Routes = (api) => {
  api.get('/ai/mention-directory', (c) => ok(c, mentionDirectory(c.get('world'), userIdOf(c))))
  api.get('/ai/coach-voices', (c) => ok(c, COACH_VOICES))

  /** There is no speech recognition here: the answer is the text `hears`, which `POST coach` can change. */
  api.post('/langchain/voice-input', async (c) => {
    const world = c.get('world')
    if (!hasAgreed(world, userIdOf(c), 'AI_DATA_PROCESSING')) return refuse(c, 'ai-consent-required')
    const { file } = await c.req.parseBody()
    if (!(file instanceof File) || !file.type.startsWith('audio/')) return refuse(c, 'transcribe-failed')
    if (file.size > LARGEST_RECORDING) return refuse(c, 'voice-too-long')
    const { hears, pace } = coachBehaviour(world)
    await pause(LISTENING * pace)
    return file.size && hears ? ok(c, { text: hears }) : refuse(c, 'transcribe-empty')
  })
}

export default routes
