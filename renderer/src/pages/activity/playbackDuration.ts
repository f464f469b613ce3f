const LONGEST_PLAYBACK_S = 7200

/** Reads what was typed as the length of a playback, or says what is wrong with it. */
export function parsePlaybackDurationLimitS(text: string) {
  const seconds = Number(text.trim())
  if (!text.trim()) return { errorKey: 'activity.playback.durationRequired' } as const
  if (!Number.isFinite(seconds) || seconds <= 0) return { errorKey: 'activity.playback.durationInvalid' } as const
  if (seconds > LONGEST_PLAYBACK_S) return { errorKey: 'activity.playback.durationMax' } as const
  return { errorKey: null, seconds: Math.max(1, seconds) }
}
