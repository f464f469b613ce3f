import { GraduationCap, RadioTower, Repeat } from 'lucide-react'
import { useT } from '../i18n'
import type { ProjectPurpose } from './project'

/** How the keys of texts name each purpose. */
export const PURPOSE_KEYS = {
  ai_training: 'aiTraining',
  action_playback: 'actionPlayback',
  remote_teleop: 'remoteTeleop',
} as const satisfies Record<ProjectPurpose, string>

const ICONS = { ai_training: GraduationCap, action_playback: Repeat, remote_teleop: RadioTower }

export function ProjectPurposeIcon({ purpose }: { purpose: ProjectPurpose }) {
  const Icon = ICONS[purpose]
  return <Icon aria-hidden />
}

/** What a project is for, told by word and by shape. */
export function ProjectPurposeChip({ purpose }: { purpose: ProjectPurpose }) {
  const t = useT()
  return (
    <span className="project-chip" data-purpose={purpose}>
      <ProjectPurposeIcon purpose={purpose} />
      {t(`overview.purpose.${PURPOSE_KEYS[purpose]}`)}
    </span>
  )
}
