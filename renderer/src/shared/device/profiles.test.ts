import { expect, test } from 'vitest'
import { formatRobotTypeLabel } from './profiles'

test.each([
  [' k330-dm ', 'K330 DM'],
  ['HALVEK_K330_RS_FOLLOWER', 'K330 RS'],
  ['vantorel_virtual_so100_leader', 'SOARM (Software)'],
  [' SO100 (Software) ', 'SO100 (Software)'],
  [0, '0'],
  [null, '—'],
  [' ', '—'],
])('the label of %o is %s', (type, label) => {
  expect(formatRobotTypeLabel(type)).toBe(label)
})
