/** Display labels by robot type or model text, reduced to its letters and digits. */
const HARDWARE_TYPE_LABELS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    SOARM: ['so100', 'so100follower', 'so100leader'],
    SO101: ['so101', 'so101follower', 'so101leader'],
    'SOARM (Software)': ['vantorelvirtualso100follower', 'vantorelvirtualso100leader'],
    'SO101 (Software)': ['vantorelvirtualso101follower', 'vantorelvirtualso101leader'],
    'Polvo Arm Q57 (Software)': ['vantorelvirtualpolvoarmq57leader'],
    'K330 DM (Software)': ['vantorelvirtualk330dmfollower'],
    'K330 RS (Software)': ['vantorelvirtualk330rsfollower'],
    'K330 DM': [
      'k330dm',
      'k330dmfollower',
      'k330dmleader',
      'halvekk330dm',
      'halvekk330dmfollower',
      'halvekk330dmleader',
    ],
    'K330 RS': [
      'k330rs',
      'k330rsfollower',
      'k330rsleader',
      'halvekk330rs',
      'halvekk330rsfollower',
      'halvekk330rsleader',
    ],
    'Polvo Arm Q57': ['polvoarmq57', 'polvoarmq57leader'],
  }).flatMap(([label, types]) => types.map((type) => [type, label] as const)),
)

/** The label of a robot type or model text; a text that no label knows shows as it is. */
export function formatRobotTypeLabel(value: unknown, fallback = '—'): string {
  const text = String(value ?? '').trim()
  return HARDWARE_TYPE_LABELS.get(text.toLowerCase().replace(/[^a-z0-9]/g, '')) ?? (text || fallback)
}
