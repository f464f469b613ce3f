/*
 * Mounts screens that do nothing but use the hook, and counts the requests sent as they replace,
 * join and leave one another. The hook's count of users is shared by the whole module, so one test
 * walks through the sequence in order.
 */
import { StrictMode } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { useIdleCameraPreviewRelease } from './useIdleCameraPreviewRelease'

function Screen({ previewing = true }) {
  useIdleCameraPreviewRelease(previewing)
  return null
}

test('the cameras are let go once, when the last screen that shows them has gone', async () => {
  const ask = vi
    .spyOn(window, 'fetch')
    .mockImplementation(async () => Response.json({ code: 200, msg: 'success', result: {}, detail: null }))
  /** A release would be sent in the next turn. */
  const nextTurn = () => new Promise((resolve) => setTimeout(resolve))
  const { rerender } = await render(<Screen key="collection" />, { wrapper: StrictMode })
  // The old screen leaves and the new one arrives in the same turn, so the release that was just
  // scheduled is cancelled.
  await rerender(<Screen key="run" />)
  await rerender([<Screen key="run" />, <Screen key="collection" />])
  await rerender([<Screen key="run" previewing={false} />, <Screen key="collection" />])
  await nextTurn()
  expect(ask).not.toHaveBeenCalled()
  await rerender([<Screen key="run" previewing={false} />, <Screen key="collection" previewing={false} />])
  await nextTurn()
  expect(ask.mock.calls.map(([address]) => new URL(String(address)).pathname)).toEqual([
    '/api/setup/camera-preview/release',
  ])
})
