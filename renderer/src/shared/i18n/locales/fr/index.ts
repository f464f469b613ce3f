import { accountMenu } from './accountMenu'
import { activity } from './activity'
import { arm } from './arm'
import { brand } from './brand'
import { collection } from './collection'
import { common } from './common'
import { data } from './data'
import { desktop } from './desktop'
import { device } from './device'
import { errors } from './errors'
import { languageInit } from './languageInit'
import { model } from './model'
import { nav } from './nav'
import { navigationGuard } from './navigationGuard'
import { overview } from './overview'
import { preview } from './preview'
import { projects } from './projects'
import { remote } from './remote'
import { resourceIndex } from './resourceIndex'
import { resourceIndexRecovery } from './resourceIndexRecovery'
import { run } from './run'
import { settings } from './settings'
import { shutdown } from './shutdown'
import { status } from './status'
import { toast } from './toast'
import { topbar } from './topbar'
import { welcome } from './welcome'
import { workflow } from './workflow'
import { workspace } from './workspace'

/** Every text that is written out, key by key. */
export const FR_WRITTEN = {
  ...accountMenu,
  ...activity,
  ...arm,
  ...brand,
  ...collection,
  ...common,
  ...data,
  ...desktop,
  ...device,
  ...errors,
  ...languageInit,
  ...model,
  ...nav,
  ...navigationGuard,
  ...overview,
  ...preview,
  ...projects,
  ...remote,
  ...resourceIndex,
  ...resourceIndexRecovery,
  ...run,
  ...settings,
  ...shutdown,
  ...status,
  ...toast,
  ...topbar,
  ...welcome,
  ...workflow,
  ...workspace,
} as const
