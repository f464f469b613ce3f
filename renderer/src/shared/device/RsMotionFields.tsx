import { useT } from '../i18n'
import { ProductField } from '../kit/layout'
import { RS_MIT_KP_JOINTS, type RsMitKpDraft } from './rsMotion'

/** Each screen that sets the K330 RS follower's motion has texts of its own. */
type RsMotionScreen = 'collection' | 'run' | 'settings'

interface RsMitKpFieldsProps {
  screen: RsMotionScreen
  draft: RsMitKpDraft
  onChange: (draft: RsMitKpDraft) => void
}

/** How stiffly each joint and the gripper hold their place. */
export function RsMitKpFields({ screen, draft, onChange }: RsMitKpFieldsProps) {
  const t = useT()
  const fields = [
    ...RS_MIT_KP_JOINTS.map((joint) => ({
      name: t(`${screen}.rsMotion.joint.${joint}`),
      value: draft.mitKp[joint],
      change: (text: string) => onChange({ ...draft, mitKp: { ...draft.mitKp, [joint]: text } }),
    })),
    {
      name: t(`${screen}.rsMotion.gripperMitKp`),
      value: draft.gripperMitKp,
      change: (text: string) => onChange({ ...draft, gripperMitKp: text }),
    },
  ]
  return fields.map(({ name, value, change }) => (
    <ProductField key={name} label={name}>
      <input
        type="number"
        min={0}
        max={500}
        step={0.1}
        value={value}
        onChange={({ currentTarget }) => change(currentTarget.value)}
      />
    </ProductField>
  ))
}

/** The choices of a motion cap; one that was set elsewhere stands among them as it is. */
export function RsMotionCapOptions({ screen, cap }: { screen: RsMotionScreen; cap: string }) {
  const t = useT()
  return (
    <>
      <option value="default">{t(`${screen}.rsMotion.default`)}</option>
      <option value="12">{t(`${screen}.rsMotion.safe`)}</option>
      <option value="0">{t(`${screen}.rsMotion.disabled`)}</option>
      {!['default', '12', '0'].includes(cap) && <option value={cap}>{cap}°</option>}
    </>
  )
}
