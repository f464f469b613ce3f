/*
 * Lays out the pieces of the interface kit on one page, so that their states can be looked at and
 * measured side by side. The state of the page is a single name that says which dialog is open;
 * buttons at the bottom set it, and the dialogs clear it. The form in Fields is used in the panels
 * and again in the long dialog, each time with a state of its own. Texts come from `t` wherever
 * the product has a translation, so the whole page changes with the language buttons in the
 * header.
 */
import { CircleStop, Play, RefreshCw, Save, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { ErrorNoticeData } from '../../renderer/src/shared/api'
import { LANGUAGE_CONFIG, SUPPORTED_LANGUAGES, setLanguage, useT } from '../../renderer/src/shared/i18n'
import { Button, IconButton } from '../../renderer/src/shared/kit/Button'
import { ConfirmDialog } from '../../renderer/src/shared/kit/ConfirmDialog'
import { GuidedFlowModal } from '../../renderer/src/shared/kit/guidedFlow'
import { InlineEditableValue } from '../../renderer/src/shared/kit/InlineEditableValue'
import { InlinePrefixedField } from '../../renderer/src/shared/kit/InlinePrefixedField'
import {
  EmptyState,
  ErrorNotice,
  Notice,
  ProductAccessGate,
  ProductCheckboxField,
  ProductField,
  ProductPreferenceRow,
  StatusBadge,
} from '../../renderer/src/shared/kit/layout'
import { Modal } from '../../renderer/src/shared/kit/Modal'
import { OperationStartupStatus } from '../../renderer/src/shared/kit/OperationStartupStatus'
import { PanelCard } from '../../renderer/src/shared/kit/PanelCard'
import { ToastPortal } from '../../renderer/src/shared/kit/ToastPortal'
import { pushNoticeToast, pushToast } from '../../renderer/src/shared/kit/toast'
import { WindowsLongPathRemedyModal } from '../../renderer/src/shared/WindowsLongPathRemedyModal'

/**
 * Each name is both the text of a button and the value that opens its dialog, so a new name needs
 * a branch in the markup below, or its button opens nothing. The names are not translated, which
 * lets the kit test find the same buttons in each language by their exact text. Renaming one that
 * the test presses, such as 'guide', makes its search come back empty and the click throw.
 */
const DIALOGS = ['plain', 'delete', 'busy', 'guide', 'long', 'remedy'] as const

/** The pieces of the interface kit in their states, with the longest texts that the product gives it. */
export function KitPage({ firstDialog }: { firstDialog: string }) {
  const t = useT()
  // The empty string, or any name without a branch below, shows no dialog. As there is one value,
  // two dialogs can't be open at once: choosing another replaces the first. `firstDialog` counts
  // for the first render only, and a later change of the prop has no effect.
  const [dialog, setDialog] = useState(firstDialog)
  // Shared by all the dialogs. In the long dialog and the remedy it also serves as the answer to
  // confirming, since there is nothing here to carry out.
  const close = () => setDialog('')

  // One error for the notice in the panel, the notice in the long dialog and the error toast. It
  // is built on each render because its message goes through `t` and has to follow the language.
  // The number in the message key is the same as `code`, so change both together. The debug
  // message is a fixed text and stays English.
  const failure: ErrorNoticeData = {
    code: 5012,
    message: t('errors.code.5012'),
    errorName: 'recording.hardware.follower_not_connected',
    domain: 'recording',
    retryable: true,
    debugMessage: 'RuntimeError: no answer from motor 4 on /dev/ttyACM1 after 3 attempts',
    source: '/api/recordings/start',
    context: { port: '/dev/ttyACM1', motor: 4 },
  }
  // Shows four tones at once, each toast under a key of its own, and the info toast at the top
  // centre. The texts are translated at the moment of the click and handed over as finished
  // strings. After a change of language the button must therefore be pressed again to get them in
  // the new one, which is the order the kit test keeps.
  function showToasts() {
    pushToast(t('device.save.sent'), 'success', { key: 'success', persistent: true })
    pushToast(t('desktop.quit.blocked'), 'warning', { key: 'warning', persistent: true })
    pushNoticeToast(failure, { key: 'error' })
    pushToast(t('model.manage.shareCancellingNotice'), 'info', {
      key: 'info',
      placement: 'top-center',
      persistent: true,
    })
  }

  // The kit test looks for its buttons with `.kit > .kit__row > button`, so the language, dialog
  // and toast buttons must stay direct children of a row that is itself a direct child of `main`.
  // Buttons inside the panels are out of its reach. In the first panel three variants with seven
  // controls each give 21 to compare. The badges below them use their text as key, so no two of
  // them may read the same in any language. The locked gate has an action that does nothing and
  // therefore stays locked.
  return (
    <main className="kit">
      <header className="kit__row">
        <h1>{t('device.teleop.preflightTitle')}</h1>
        {SUPPORTED_LANGUAGES.map((language) => (
          <Button key={language} variant="secondary" compact onClick={() => setLanguage(language)}>
            {LANGUAGE_CONFIG[language].nativeLabel}
          </Button>
        ))}
      </header>

      <div className="kit__row">
        <span className="readout" data-tone="good">
          {t('status.ready')}
        </span>
        <span className="readout" data-tone="warn">
          {t('status.running')}
        </span>
        <span className="readout" data-tone="bad">
          {t('status.error')}
        </span>
        <span className="readout">{t('status.idle')}</span>
      </div>
      <div className="kit__row">
        <Button variant="danger" className="stop-button" icon={<CircleStop aria-hidden />}>
          {t('run.stop')}
        </Button>
        <Button variant="danger" className="stop-button" icon={<CircleStop aria-hidden />} busy>
          {t('collection.stop')}
        </Button>
        <Button variant="primary" icon={<Play aria-hidden />}>
          {t('device.teleop.start')}
        </Button>
      </div>

      <div className="kit__columns">
        <PanelCard className="kit__column">
          <h2>{t('common.edit')}</h2>
          {(['primary', 'secondary', 'danger'] as const).map((variant) => (
            <div className="kit__row" key={variant}>
              <Button variant={variant}>{t('common.save')}</Button>
              <Button variant={variant} icon={<Save aria-hidden />}>
                {t('common.save')}
              </Button>
              <Button variant={variant} busy>
                {t('common.save')}
              </Button>
              <Button variant={variant} disabled>
                {t('common.save')}
              </Button>
              <Button variant={variant} compact>
                {t('common.save')}
              </Button>
              <Button variant={variant} compact busy>
                {t('common.save')}
              </Button>
              <IconButton variant={variant} icon={<RefreshCw aria-hidden />} label={t('common.refresh')} />
            </div>
          ))}
          <div className="kit__row">
            {[t('status.completed'), t('status.running'), t('status.error'), 'start_failed', t('status.idle')].map(
              (text) => (
                <StatusBadge key={text} status={text} />
              ),
            )}
          </div>
          <OperationStartupStatus
            title={t('preview.startup.collectionTitle')}
            description={t('preview.startup.handoffBody')}
          />
        </PanelCard>

        <PanelCard className="kit__column">
          <h2>{t('nav.device')}</h2>
          <Notice>{t('device.teleop.preflightArea')}</Notice>
          <Notice tone="good">{t('device.teleop.readiness.ready.body')}</Notice>
          <Notice tone="warning">{t('device.teleop.preflightStop')}</Notice>
          <ErrorNotice error={failure} />
          <EmptyState title={t('device.install.unavailableTitle')} message={t('device.install.unavailableHint')} />
        </PanelCard>

        <PanelCard className="kit__column">
          <h2>{t('nav.model')}</h2>
          <Fields />
        </PanelCard>

        <PanelCard className="kit__column">
          <h2>{t('nav.run')}</h2>
          <ProductAccessGate
            locked
            title={t('settings.cloud.login')}
            description={t('settings.cloud.loginPrompt')}
            actionLabel={t('settings.cloud.login')}
            onAction={() => {}}
          >
            <div className="kit__column">
              <Fields />
            </div>
          </ProductAccessGate>
        </PanelCard>
      </div>

      <div className="kit__row">
        {DIALOGS.map((name) => (
          <Button key={name} variant="secondary" onClick={() => setDialog(name)}>
            {name}
          </Button>
        ))}
        <Button variant="secondary" onClick={showToasts}>
          toasts
        </Button>
      </div>

      {dialog === 'plain' && (
        <Modal
          title={t('settings.cloud.logoutTitle')}
          hint={t('settings.cloud.logoutHint')}
          onClose={close}
          closeOnBackdrop
        >
          <p>{t('settings.cloud.logoutWarning')}</p>
        </Modal>
      )}
      {(dialog === 'delete' || dialog === 'busy') && (
        <ConfirmDialog
          title={t('run.dampedHold.title')}
          hint={t('run.dampedHold.body')}
          confirmLabel={t('run.dampedHold.confirm')}
          confirmIcon={<Trash2 aria-hidden />}
          confirmTone="danger"
          busy={dialog === 'busy'}
          onConfirm={() => setDialog('busy')}
          onClose={close}
        />
      )}
      {dialog === 'guide' && (
        <GuidedFlowModal
          title={t('device.install.title')}
          hint={t('device.install.body')}
          size="wide"
          step={{ current: 2, total: 5, label: t('device.install.progress') }}
          onClose={close}
          footer={
            <>
              <Button variant="secondary" onClick={close}>
                {t('device.install.skip')}
              </Button>
              <Button variant="primary" data-autofocus onClick={close}>
                {t('device.install.done')}
              </Button>
            </>
          }
        >
          <EmptyState title={t('device.install.unavailableTitle')} message={t('device.install.unavailableHint')} />
        </GuidedFlowModal>
      )}
      {dialog === 'long' && (
        <ConfirmDialog title={t('nav.data')} confirmLabel={t('common.save')} onConfirm={close} onClose={close}>
          <Fields />
          <Fields />
          <ErrorNotice error={failure} />
        </ConfirmDialog>
      )}
      {dialog === 'remedy' && <WindowsLongPathRemedyModal onClose={close} onRemedyApplied={close} />}
      <ToastPortal />
    </main>
  )
}

/**
 * A sample form whose copies don't share anything: text typed in one panel leaves the other as it
 * was. With the long dialog open there are four copies on the page. The two in the dialog start
 * afresh each time it opens, because closing removes them along with their state.
 */
function Fields(): ReactNode {
  const t = useT()
  // Shared by the plain text field and the editable value at the bottom. Typing in the field
  // changes the value below with each key, while an edit of the value reaches the field only when
  // it is saved.
  const [name, setName] = useState('pick-and-place-red-cube')
  // Moves nothing but its own checkbox.
  const [hidden, setHidden] = useState(true)
  // Holds only the part after the fixed prefix, so the field reads
  // a-rather-long-research-group-name/pick-and-place at first while the state is just
  // pick-and-place.
  const [repository, setRepository] = useState('pick-and-place')
  // A fragment without a wrapper of its own, so the fields become direct children of the panel,
  // gate column or dialog around them and take their spacing from it.
  return (
    <>
      <ProductField label={t('model.manage.name')}>
        <input type="text" value={name} onChange={(event) => setName(event.currentTarget.value)} />
      </ProductField>
      <ProductField label={t('model.manage.shareRepo')}>
        <select>
          <option>{t('nav.data')}</option>
          <option>{t('nav.models')}</option>
        </select>
      </ProductField>
      <InlinePrefixedField
        value={repository}
        prefix="a-rather-long-research-group-name/"
        label={t('model.manage.shareRepo')}
        onChange={setRepository}
      />
      <ProductCheckboxField label={t('device.install.hideGuide')} checked={hidden} onChange={setHidden} />
      <div>
        <ProductPreferenceRow label={t('model.manage.shareStatus')} value={t('status.uploading')} />
        <ProductPreferenceRow label={t('model.manage.name')}>
          <InlineEditableValue
            value={name}
            ariaLabel={t('model.manage.name')}
            editLabel={t('model.rename')}
            saveLabel={t('common.save')}
            cancelLabel={t('common.cancel')}
            onSave={(text) => {
              // Gives a way to see the field error: saving exactly 'taken' is refused with the
              // message for a duplicate name. It returns before `setName`, so the old name stays
              // in both places. The plain text field above has no such check and accepts the word.
              if (text === 'taken') return { ok: false, fieldError: t('common.nameDuplicate') }
              setName(text)
              // True reports a successful save, in contrast to the object with `fieldError` above.
              return true
            }}
          />
        </ProductPreferenceRow>
      </div>
    </>
  )
}
