/*
 * Plain bodies go through `toEnvelope`, which keeps an envelope and wraps anything else as a
 * success; refusing envelopes go through `unwrapEnvelope`, which must throw.
 */
import { expect, test } from 'vitest'
import { toEnvelope, unwrapEnvelope } from './envelope'

test.each([
  [[1], { code: 200, msg: 'success', data: [1] }],
  [
    { code: 0, data: null },
    { code: 0, data: null },
  ],
  [
    { code: 500, msg: 'job-not-found' },
    { code: 500, msg: 'job-not-found' },
  ],
  // A record may have a code of its own.
  [
    { code: 'A1', name: 'route' },
    { code: 200, msg: 'success', data: { code: 'A1', name: 'route' } },
  ],
])('the answer %j is read as the envelope %j', (body, expected) => {
  expect(toEnvelope(body)).toEqual(expected)
})

test.each([
  [{ code: 500 }, 'request-failed'],
  [{ code: 404, message: 'team-not-found' }, 'team-not-found'],
])('the refusal %j is thrown as “%s”', (envelope, name) => {
  // The text is taken from `msg`, then `message`, then `request-failed`, and `RefusedError`
  // carries it as both `message` and `code`.
  expect(() => unwrapEnvelope({ ...envelope, data: null })).toThrow(
    expect.objectContaining({ message: name, code: name }),
  )
})
