/*
 * Pins what the view built from one recording record shows: status label, controls, countdown,
 * guidance and quality figures. Records go through one helper with a fixed clock and the real
 * English texts, so a changed translation fails here just as changed logic does. Tables cover the
 * ranking of status over phase and the ways to reach a remaining time; single tests cover
 * stopping, a late clock and rounding.
 */
import { expect, test } from 'vitest'
import { type Translator, translateForLanguage } from '../../shared/i18n'
import { buildActiveCollectionRecordingView } from './activeRecordingViewModel'

const inEnglish = ((key: string, values?: object) => translateForLanguage('en', key, values as never)) as Translator
const NOW = 1_000_000
const shown = (recording: object) =>
  buildActiveCollectionRecordingView(recording as Record<string, unknown>, NOW, inEnglish)

// An ended or stopping status beats the phase, while "running" gives way to a phase that has a
// label. "Recording " is trimmed, lowercased and mapped to record; warming_up has no label, so the
// status shows instead.
test.each([
  ['completed', 'record', 'Completed'],
  ['running', 'damped_hold', 'Damped hold'],
  ['stopping', 'record', 'Stopping'],
  ['running', 'Recording ', 'Recording'],
  ['running', 'saving', 'Saving'],
  ['running', 'warming_up', 'Running'],
  [undefined, undefined, 'Idle'],
])('status %s in phase %s reads "%s"', (status, phase, label) => {
  expect(shown({ status, phase }).statusLabel).toBe(label)
})

// The end lies 12.345 s ahead and is rounded up to 13s; the 4 seconds left are ignored because a
// positive end wins. Only record and rest count down, so rerecord shows a dash although it can
// advance.
test.each([
  ['record', true, true, '13s', '', 'Next: rest and reset'],
  ['rest', true, true, '13s', 'Reset the arm', 'Next: record another take'],
  ['rerecord', true, false, '—', '', 'Next: rest and reset'],
  ['transitioning', false, false, '—', 'Preparing the next take…', 'Next: record another take'],
  ['saving', false, false, '—', 'Saving. Do not operate the arm', ''],
  ['warming_up', false, false, '—', 'Preparing…', ''],
])('in phase %s, controls, time and guidance fit', (phase, advance, rerecord, remaining, guidance, nextStep) => {
  expect(shown({ phase, phase_ends_at_ms: NOW + 12_345, phase_remaining_s: 4 })).toMatchObject({
    canAdvance: advance,
    canRerecord: rerecord,
    remaining,
    guidance,
    nextStep,
  })
})

test('a recording that is being stopped offers no controls and counts nothing down, whatever phase it was in', () => {
  expect(shown({ status: 'stopping', phase: 'record', phase_ends_at_ms: NOW + 9000 })).toMatchObject({
    canAdvance: false,
    canRerecord: false,
    countdownVisible: false,
    nextStep: expect.stringContaining('Please wait'),
  })
})

// An end of 0 counts as unknown, so 7.2 seconds left are used and rounded up to 8s. A past end is
// clamped to 0, which still counts as near the end.
test.each([
  ['an end in the past', { phase_ends_at_ms: NOW - 1 }, '0s', true],
  ['no end, but the seconds left', { phase_ends_at_ms: 0, phase_remaining_s: 7.2 }, '8s', false],
  ['three seconds left', { phaseEndsAtMs: String(NOW + 3000) }, '3s', true],
  ['nothing', {}, '—', false],
])('with %s, an episode has %s left', (_, times, remaining, nearEnd) => {
  expect(shown({ phase: 'record', ...times })).toMatchObject({ remaining, nearEnd })
})

// The record's own time is 180 ms ahead of the clock and wins: 12,150 - 180 = 11,970 ms, shown as
// 12s. The clock alone would give 13s.
test('an episode begins with its own length, however late the clock is', () => {
  expect(shown({ phase: 'record', server_now_ms: NOW + 180, phase_ends_at_ms: NOW + 12_150 }).remaining).toBe('12s')
})

// The empty frame count reads as 0, not as a dash, because an empty text converts to 0. The
// quality figures treat an empty text as unmeasured instead.
test('measures are rounded, and a dash stands for what nobody has measured', () => {
  const recording_quality = { level: ' Orange', actual_fps: 29.97, drop_ratio: 0.125, last_frame_age_ms: 42.5 }
  expect(shown({ recording_quality, frame_count: '', total_episodes: 10 })).toMatchObject({
    episode: '—',
    episodes: 10,
    quality: {
      tone: 'warn',
      label: 'Quality High drop rate',
      frames: 0,
      actualFps: '30.0',
      targetFps: '—',
      drop: '13%',
      latency: '43ms',
    },
  })
  expect(shown({ recording_quality: 'good' }).quality).toMatchObject({ tone: 'neutral', actualFps: '—' })
})
