/*
 * Gives screens their small building blocks: notices, status badges, an empty state, a gate over
 * locked content, and labelled fields and rows. They keep no React state; what they show comes in
 * through props, and changes go back through the caller's callbacks. `ErrorNotice` derives tone
 * and role from the severity, and `StatusBadge` gets its tone from `statusTone`, which searches
 * the text for known words.
 */
import { LockKeyhole, LogIn } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ErrorNoticeData } from '../api'
import { useT } from '../i18n'
import { Button } from './Button'
import { classNames } from './classNames'

export type Tone = 'neutral' | 'good' | 'bad' | 'warning'

export function Notice({ tone = 'neutral', children }: { tone?: Tone; children: ReactNode }) {
  return (
    <div className="notice" data-tone={tone}>
      {children}
    </div>
  )
}

/** A failure, shown where it happened. */
export function ErrorNotice({ error }: { error: ErrorNoticeData | string }) {
  const t = useT()
  // A plain string takes the shape of the error data, so one path draws both. Having no code,
  // debug text or severity, it shows just its message, as `bad`.
  const notice =
    typeof error === 'string' ? { code: null, message: error, debugMessage: '', severity: undefined } : error
  // An empty message means that nothing failed, so a caller can render this without a condition of
  // its own.
  if (!notice.message) return null
  // Only this severity is softened to a polite `status`; any other, or none, is announced as an
  // `alert`.
  const warning = notice.severity === 'warning'
  return (
    <div className="notice" data-tone={warning ? 'warning' : 'bad'} role={warning ? 'status' : 'alert'}>
      <p>
        {notice.code !== null && <span className="notice__code">[{notice.code}] </span>}
        {notice.message}
      </p>
      {notice.debugMessage && (
        <details>
          <summary>{t('common.errorDetails')}</summary>
          <strong>{t('common.originalError')}</strong>
          <pre>{notice.debugMessage}</pre>
        </details>
      )}
    </div>
  )
}

// Screens pass raw states of the backend and translated texts alike; the first list with a match decides.
const STATUS_WORDS = {
  good: ['success', 'succeeded', 'ready', 'complete', 'completed', 'done', '就绪', '已完成', '完成'],
  bad: ['fail', 'failed', 'error', '异常', '失败', '错误'],
  warn: [
    ...['run', 'running', 'start', 'starting', 'pending', 'queued', 'training', 'recording', 'uploading', 'pulling'],
    ...['运行中', '启动中', '停止中', '重连中', '待处理', '排队中', '训练中', '录制中', '回放中', '上传中', '下载中'],
  ],
}

export function statusTone(text: string): keyof typeof STATUS_WORDS | 'neutral' {
  const words = text.toLowerCase()
  const tones = ['good', 'bad', 'warn'] as const
  // A word counts anywhere in the text, and the order of `tones` settles a double match:
  // `start_failed` contains both `start` and `failed`, and is `bad` because that list is asked
  // before `warn`. An empty text matches nothing and is `neutral`.
  return tones.find((tone) => STATUS_WORDS[tone].some((word) => words.includes(word))) ?? 'neutral'
}

export function StatusBadge({ status }: { status: unknown }) {
  // Null, undefined and objects have no readable text; `unknown` matches no list and so stays
  // `neutral`. Numbers and booleans go through `String`, so 0 shows as `0`.
  const text = status === null || status === undefined || typeof status === 'object' ? 'unknown' : String(status)
  return (
    <span className="status-badge" data-tone={statusTone(text)}>
      {text}
    </span>
  )
}

export function EmptyState({ title, message }: { title: string; message?: string }) {
  return (
    <div className="empty-state">
      <strong>{title}</strong>
      {message && <p>{message}</p>}
    </div>
  )
}

interface ProductAccessGateProps {
  locked: boolean
  title: string
  description: string
  actionLabel?: string
  onAction?: () => void
  className?: string
  children: ReactNode
}

/** Locks a panel that needs a signed-in account, without taking it away. */
export function ProductAccessGate({
  locked,
  title,
  description,
  actionLabel,
  onAction,
  className,
  children,
}: ProductAccessGateProps) {
  // The children stay mounted while locked, so they keep their state; `inert` takes clicks and
  // focus from them. The panel stands beside the inert element, not in it, or its own button could
  // not be pressed. That button needs both a label and a handler.
  return (
    <div className={classNames('access-gate', className)}>
      <div className="access-gate__content" inert={locked} aria-hidden={locked || undefined}>
        {children}
      </div>
      {locked && (
        <div className="access-gate__panel" role="status" aria-live="polite">
          <LockKeyhole aria-hidden />
          <strong>{title}</strong>
          <p>{description}</p>
          {actionLabel && onAction && (
            <Button variant="primary" icon={<LogIn aria-hidden />} onClick={() => onAction()}>
              {actionLabel}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}

interface ProductFieldProps {
  label: string
  className?: string
  children: ReactNode
}

/**
 * The control needs no id, because standing inside the `label` ties it to the text. A label serves
 * only the first control within it, so give it one.
 */
export function ProductField({ label, className, children }: ProductFieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the caller's child.
    <label className={classNames('field', className)}>
      <span className="field__label">{label}</span>
      {children}
    </label>
  )
}

interface ProductCheckboxFieldProps {
  label: string
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  className?: string
}

export function ProductCheckboxField({ label, checked, onChange, disabled, className }: ProductCheckboxFieldProps) {
  return (
    <label className={classNames('checkbox-field', className)}>
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.currentTarget.checked)}
      />
      <span>{label}</span>
    </label>
  )
}

interface ProductPreferenceRowProps {
  label: string
  value?: ReactNode
  className?: string
  /** Stands in place of the value. */
  children?: ReactNode
}

/**
 * Only null or undefined children fall back to `value`; `false` or an empty string counts as given
 * and leaves the place empty.
 */
export function ProductPreferenceRow({ label, value, className, children }: ProductPreferenceRowProps) {
  return (
    <div className={classNames('preference-row', className)}>
      <span>{label}</span>
      {children ?? <strong>{value}</strong>}
    </div>
  )
}
