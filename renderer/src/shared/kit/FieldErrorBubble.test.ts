/*
 * Checks where the error bubble goes, with plain numbers and no page.
 */
import { expect, test } from 'vitest'
import { bubblePlace } from './FieldErrorBubble'

// In order: no room above; a narrow field at the left edge; a window too small for 220; the right
// edge.
test.each([
  { top: 40, left: 100, width: 300, window: 1120, below: true, style: { left: 100, width: 300, top: 96 } },
  { top: 64, left: 2, width: 100, window: 1120, below: false, style: { left: 8, width: 220, bottom: 744 } },
  { top: 64, left: 2, width: 100, window: 200, below: false, style: { left: 8, width: 184, bottom: 744 } },
  { top: 64, left: 1000, width: 100, window: 1120, below: false, style: { left: 892, width: 220, bottom: 744 } },
])(
  'the bubble of a field at $top, $width wide, in a window of $window',
  ({ top, left, width, window, below, style }) => {
    // Fields are 48 high, windows 800: top 64 gives bottom 800 - 64 + 8 = 744.
    const place = bubblePlace({ top, left, width, bottom: top + 48 }, { innerWidth: window, innerHeight: 800 })
    expect(place).toEqual({ below, style })
  },
)
