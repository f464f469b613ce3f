import { ArmDrawing } from '../drawings/ArmDrawing'
import type { InstallDrawing as Subject } from './installGuide'

interface Cable {
  /** The page on which it is plugged in; it stays plugged from there on. */
  step: number
  path: string
  /** What its connector is called, the same in every language, and where that stands. */
  connector?: string
  at?: [number, number]
}

/** Left to right: computer, adapter, power splitter, arm; the power supply hangs above. */
const CABLES: Record<Subject, readonly Cable[]> = {
  'so-arm': [
    { step: 1, path: 'M112 216 H348', connector: 'USB-C', at: [230, 206] },
    { step: 2, path: 'M252 118 V150 Q252 190 300 194 H350', connector: '5 V / 12 V', at: [186, 164] },
    { step: 2, path: 'M204 100 H150 V84' },
  ],
  leader: [
    { step: 2, path: 'M252 118 V150 Q252 190 300 194 H350' },
    { step: 2, path: 'M204 100 H150 V84' },
    { step: 3, path: 'M112 216 H348', connector: 'USB-C', at: [230, 206] },
  ],
  dm: [
    { step: 2, path: 'M206 216 H258', connector: 'JST 2P', at: [232, 188] },
    { step: 3, path: 'M182 200 Q182 150 260 150 T352 196', connector: 'JST 3P', at: [262, 142] },
    { step: 4, path: 'M306 216 H350', connector: 'XT30 2+2', at: [278, 188] },
    { step: 5, path: 'M112 216 H158', connector: 'USB-C', at: [140, 170] },
    { step: 6, path: 'M252 80 H320 V136 Q320 174 352 198' },
    { step: 6, path: 'M204 80 H150 V64' },
  ],
  rs: [
    { step: 2, path: 'M206 216 H258', connector: 'H · L', at: [232, 188] },
    { step: 3, path: 'M306 216 H326', connector: 'XT30 2+2', at: [278, 188] },
    { step: 4, path: 'M326 216 H350', connector: 'XT30 2+2', at: [278, 188] },
    { step: 5, path: 'M228 118 V140 Q228 170 270 172 Q282 172 282 200', connector: 'XT30', at: [300, 160] },
    { step: 6, path: 'M112 216 H158', connector: 'USB-C', at: [140, 170] },
    { step: 7, path: 'M204 100 H150 V84' },
  ],
}

/** The page on which the power supply comes. */
const SUPPLY_STEPS: Record<Subject, number> = { 'so-arm': 2, leader: 2, dm: 6, rs: 5 }

/** The bench as it should look after this step; what the step itself adds has the accent. */
export function InstallDrawing({ subject, step }: { subject: Subject; step: number }) {
  const hasAdapter = subject === 'dm' || subject === 'rs'
  const isSoArm = subject === 'so-arm'
  const family = isSoArm ? 'so-arm' : 'k330'
  const supplyTop = subject === 'dm' ? 62 : 82
  const timeOf = (own: number) => (own === step ? 'now' : own < step ? 'done' : 'later')
  return (
    <svg className="drawing" viewBox="0 0 480 262" aria-hidden="true">
      <path d="M10 230 H470 M40 230 V256 M440 230 V256" />
      <ArmDrawing family={family} arm={subject === 'leader' ? 'leader' : 'follower'} x={370} y={230} scale={0.92} />
      <path className="drawing__part" d="M48 176 h56 v38 h-56 z M36 230 l8 -12 h64 l8 12 z" />
      <g data-time={timeOf(SUPPLY_STEPS[subject])}>
        <rect className="drawing__part" x="204" y={supplyTop} width="48" height="36" rx="6" />
        <rect className="drawing__part" x="126" y={supplyTop - 26} width="48" height="28" rx="6" />
        <path d={`M142 ${supplyTop - 16} v8 M158 ${supplyTop - 16} v8`} />
      </g>
      {isSoArm && (
        <g data-time={timeOf(1)}>
          <rect className="drawing__part" x="350" y="208" width="26" height="16" rx="2" />
        </g>
      )}
      {hasAdapter && (
        <>
          <rect className="drawing__part" x="158" y="202" width="48" height="28" rx="4" />
          <rect className="drawing__part" x="258" y="202" width="48" height="28" rx="4" />
          <path d="M270 212 v8 M282 212 v8 M294 212 v8" />
        </>
      )}
      {/* Held to the table by a clamp on each side. */}
      <g data-time={timeOf(isSoArm ? 3 : 1)}>
        <path d="M334 218 h14 M334 218 v30 h16 M342 248 v-10 M336 238 h12 M414 218 h-14 M414 218 v30 h-16 M406 248 v-10 M400 238 h12" />
      </g>
      {CABLES[subject].map(({ step: own, path, connector, at = [0, 0] }) => (
        <g key={path} data-time={timeOf(own)}>
          <path d={path} />
          {connector && own === step && (
            <text x={at[0]} y={at[1]}>
              {connector}
            </text>
          )}
        </g>
      ))}
    </svg>
  )
}
