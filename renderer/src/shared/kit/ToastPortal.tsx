/*
 * Turns the toast list from `useToast` into up to two stacks, one for each placement, drawn
 * through portals into the document body. Each stack goes to `useFreePlace` together with a text
 * that identifies its toasts. A toast shows tone, time and message, and folds its technical
 * details away. The list is not kept here: the close button only hands the id to `dismissToast`,
 * and the next list from the hook brings the change.
 */
import { Check, CircleAlert, CircleCheck, Copy, Info, TriangleAlert, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { getLanguage, languageConfig, useT } from '../i18n'
import { IconButton } from './Button'
import { dismissToast, type ToastItem, type ToastPlacement, useToast } from './toast'
import { useFreePlace } from './useFreePlace'

const ICONS = { success: CircleCheck, error: CircleAlert, warning: TriangleAlert, info: Info }

/** Draws every toast above the page; mounted once. */
export function ToastPortal() {
  const toasts = useToast()
  return (['top-right', 'top-center'] as const).map((placement) => {
    const stack = toasts.filter((toast) => toast.placement === placement)
    // Without toasts this yields `false`, so a stack is unmounted with its last toast. The third
    // argument of `createPortal` is the key within this array.
    return (
      stack.length > 0 && createPortal(<ToastStack placement={placement} toasts={stack} />, document.body, placement)
    )
  })
}

function ToastStack({ placement, toasts }: { placement: ToastPlacement; toasts: readonly ToastItem[] }) {
  const stack = useRef<HTMLDivElement>(null)
  // Differs when a toast comes or goes, and also when `createdAt` changes under the same id. Ids a
  // and b created at 10 and 20 give `a 10,b 20`.
  const shown = toasts.map(({ id, createdAt }) => `${id} ${createdAt}`).join()
  useFreePlace(stack, placement === 'top-center' ? 'center' : 'right', shown)
  return (
    <div ref={stack} className="toast-stack" data-placement={placement} aria-live="polite">
      {toasts.map((toast) => (
        <Toast key={toast.id} toast={toast} />
      ))}
    </div>
  )
}

function Toast({ toast }: { toast: ToastItem }) {
  const t = useT()
  const Icon = ICONS[toast.tone]
  const createdAt = new Date(toast.createdAt)
  return (
    <div className="toast" data-tone={toast.tone} role={toast.tone === 'error' ? 'alert' : 'status'}>
      <Icon className="toast__icon" aria-hidden />
      <div className="toast__content">
        <div className="toast__meta">
          <strong>{t(`toast.type.${toast.tone}`)}</strong>
          {toast.code !== null && <span>{toast.code}</span>}
          <time dateTime={createdAt.toISOString()}>
            {createdAt.toLocaleTimeString(languageConfig(getLanguage()).intlLocale, {
              hour: '2-digit',
              minute: '2-digit',
              second: '2-digit',
            })}
          </time>
        </div>
        <p>{toast.message}</p>
        <ToastDetails toast={toast} />
      </div>
      <IconButton icon={<X aria-hidden />} label={t('common.close')} onClick={() => dismissToast(toast.id)} />
    </div>
  )
}

function ToastDetails({ toast }: { toast: ToastItem }) {
  const t = useT()
  const { retryable, context, diagnostics } = toast
  // An unknown `retryable` (null) becomes an empty text and is dropped by the filter, while
  // `false` still gives a row that says no.
  const rows = [
    { label: t('toast.detail.name'), value: toast.errorName },
    { label: t('toast.detail.domain'), value: toast.domain },
    { label: t('toast.detail.source'), value: toast.source },
    { label: t('toast.detail.retryable'), value: retryable === null ? '' : t(retryable ? 'common.yes' : 'common.no') },
  ].filter((row) => row.value)
  // An empty context would print as `{}`, so its keys are counted first.
  const blocks = [
    { label: t('common.originalError'), text: toast.debugMessage },
    { label: t('toast.detail.context'), text: Object.keys(context).length > 0 ? detailJson(context) : '' },
    { label: t('toast.detail.diagnostics'), text: diagnostics ? detailJson(diagnostics) : '' },
  ].filter((block) => block.text)
  // With nothing to tell, there is no foldable part that would open on emptiness.
  if (rows.length === 0 && blocks.length === 0) return null
  return (
    <details>
      <summary>{t('common.errorDetails')}</summary>
      {rows.length > 0 && (
        <dl>
          {rows.map(({ label, value }) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
      {blocks.map((block) => (
        // A later toast in this place brings another text, which nobody has copied yet.
        <ToastTextBlock key={`${block.label} ${block.text}`} {...block} />
      ))}
    </details>
  )
}

function ToastTextBlock({ label, text }: { label: string; text: string }) {
  const t = useT()
  const [copied, setCopied] = useState(false)
  const action = t(copied ? 'common.copied' : 'common.copy')
  // The tick appears only once the clipboard has accepted the text, and a refusal brings the copy
  // icon back. After a success it stays until the block is mounted anew, which its key does when
  // the text changes.
  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setCopied(true),
      () => setCopied(false),
    )
  return (
    <div className="toast__block">
      <span>{label}</span>
      <IconButton
        icon={copied ? <Check aria-hidden /> : <Copy aria-hidden />}
        label={`${label}: ${action}`}
        title={action}
        onClick={copy}
      />
      <pre>{text}</pre>
    </div>
  )
}

const LONGEST_DETAIL = 4000

export function detailJson(value: unknown): string {
  let json: string
  try {
    // Throws on a cycle or a BigInt; the fallback is then the plain `String` form, which is not
    // shortened.
    json = JSON.stringify(value, null, 2)
  } catch {
    return String(value)
  }
  // Counted in UTF-16 units of the indented text: 4000 pass whole, 4001 lose the last one and gain
  // a line with an ellipsis.
  return json.length > LONGEST_DETAIL ? `${json.slice(0, LONGEST_DETAIL)}\n…` : json
}
