import { useState } from 'react'
import { setupRobotModel, setupRobotType } from '../../../shared/device/setup'
import type { JsonObject } from '../../../shared/records/record'
import { hideGuide, isGuideHidden } from '../steps/guidePreference'
import { installGuidePages } from './installGuide'

/** The guide to mounting and connecting the arms, opened by hand or on the way to the ports. */
export function useInstallGuide(setup: JsonObject, followerOnly: boolean) {
  const [index, setIndex] = useState<number | null>(null)
  const pages = installGuidePages(setupRobotType(setup), followerOnly)
  const robotModel = setupRobotModel(setup, '')
  const close = () => setIndex(null)

  return {
    pages,
    index,
    turn: setIndex,
    open: () => setIndex(0),
    close,
    openUnlessHidden() {
      if (pages.length > 0 && !isGuideHidden('install-guide', robotModel)) setIndex(0)
    },
    hide() {
      hideGuide('install-guide', robotModel)
      close()
    },
  }
}
