/*
 * Holds the pages of each install guide as data and picks them by robot type. A page names a
 * drawing, the step within it and the translation keys of its text, so wording lives in the
 * translations and cables in the drawing. The lookup puts the leader pages before those of a k330
 * follower that comes with its own leader.
 */
import { deviceGuideFamily } from '../../../shared/device/guides'
import type { TranslationKey } from '../../../shared/i18n'

/**
 * Extract keeps only keys that exist among the translations, so a misspelt key fails to compile.
 * 'soArm' is added because the drawing is called 'so-arm' while its keys are not.
 */
type InstallPoint = Extract<TranslationKey, `device.install.${InstallDrawing | 'soArm'}.${string}`>

/** What is connected on a page; its drawing shows the cables of the pages before it as well. */
export type InstallDrawing = 'so-arm' | 'leader' | 'dm' | 'rs'

export interface InstallGuidePage {
  drawing: InstallDrawing
  /** Counted from 1 within the drawing. */
  drawingStep: number
  title: 'device.install.controller' | 'device.install.power' | 'device.install.body' | null
  /**
   * One point is shown as a paragraph, several as a numbered list. The keys also serve as React
   * keys there, so they must differ within a page.
   */
  points: readonly InstallPoint[]
}

const SO_ARM_PAGES: readonly InstallGuidePage[] = [
  {
    drawing: 'so-arm',
    drawingStep: 1,
    title: 'device.install.controller',
    points: [
      'device.install.soArm.step1.point1',
      'device.install.soArm.step1.point2',
      'device.install.soArm.step1.point3',
    ],
  },
  {
    drawing: 'so-arm',
    drawingStep: 2,
    title: 'device.install.power',
    points: [
      'device.install.soArm.step2.point1',
      'device.install.soArm.step2.point2',
      'device.install.soArm.step2.point3',
      'device.install.soArm.step2.point4',
    ],
  },
  {
    drawing: 'so-arm',
    drawingStep: 3,
    title: 'device.install.body',
    points: [
      'device.install.soArm.step3.point1',
      'device.install.soArm.step3.point2',
      'device.install.soArm.step3.point3',
    ],
  },
]

/**
 * Runs while the module loads; this works above the definition because function declarations are
 * hoisted.
 */
const k330LeaderInstallGuide = onePointPages('leader', [
  'device.install.leader.step1',
  'device.install.leader.step2',
  'device.install.leader.step3',
])

const INSTALL_GUIDES: ReadonlyMap<string, readonly InstallGuidePage[]> = new Map([
  ['so100_follower', SO_ARM_PAGES],
  ['so101_follower', SO_ARM_PAGES],
  [
    'halvek_k330_dm_follower',
    onePointPages('dm', [
      'device.install.dm.step1',
      'device.install.dm.step2',
      'device.install.dm.step3',
      'device.install.dm.step4',
      'device.install.dm.step5',
      'device.install.dm.step6',
    ]),
  ],
  [
    'halvek_k330_rs_follower',
    onePointPages('rs', [
      'device.install.rs.step1',
      'device.install.rs.step2',
      'device.install.rs.step3',
      'device.install.rs.step4',
      'device.install.rs.step5',
      'device.install.rs.step6',
      'device.install.rs.step7',
    ]),
  ],
])

/**
 * The position of a point becomes its step: the third 'dm' point gets drawingStep 3, which lights
 * the cables marked step 3 in the drawing. Reordering points therefore means renumbering the
 * cables.
 */
function onePointPages(drawing: InstallDrawing, points: readonly InstallPoint[]): InstallGuidePage[] {
  return points.map((point, index) => ({ drawing, drawingStep: index + 1, title: null, points: [point] }))
}

/** How these arms are mounted and connected; no pages for arms that nobody has to connect. */
export function installGuidePages(robotType: string, followerOnly: boolean): readonly InstallGuidePage[] {
  const pages = INSTALL_GUIDES.get(robotType) ?? []
  // The length check keeps a k330 type without an entry in the map from getting the three leader
  // pages alone.
  const hasLeaderOfItsOwn = !followerOnly && pages.length > 0 && deviceGuideFamily(robotType) === 'k330'
  // Steps restart with each drawing, so page 4 of the 10 'rs' pages has drawingStep 1. Without
  // leader pages the shared array itself is returned, hence readonly.
  return hasLeaderOfItsOwn ? [...k330LeaderInstallGuide, ...pages] : pages
}
