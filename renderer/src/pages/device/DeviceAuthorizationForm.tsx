import { LockKeyhole } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { Notice } from '../../shared/kit/layout'

interface DeviceAuthorizationFormProps {
  busy: boolean
  /** What the operating system withholds. */
  paths: readonly string[]
  /** Gives true when the operating system let the devices be used. */
  onSubmit: (password: string) => Promise<boolean>
}

export function DeviceAuthorizationForm({ busy, paths, onSubmit }: DeviceAuthorizationFormProps) {
  const t = useT()
  const [password, setPassword] = useState('')

  async function submit(event: FormEvent) {
    event.preventDefault()
    // The next one at this bench must not find the computer's password in the field.
    if (password && !busy && (await onSubmit(password))) setPassword('')
  }

  return (
    <Notice>
      <p>{t('device.auth.required', { paths: paths.length > 0 ? `: ${paths.join(', ')}` : '' })}</p>
      <form className="device-authorization" onSubmit={submit}>
        <input
          type="password"
          autoComplete="off"
          aria-label={t('device.auth.sudoPlaceholder')}
          placeholder={t('device.auth.sudoPlaceholder')}
          value={password}
          onChange={({ currentTarget }) => setPassword(currentTarget.value)}
        />
        <Button variant="secondary" type="submit" icon={<LockKeyhole aria-hidden />} disabled={busy || !password}>
          {t('device.auth.action')}
        </Button>
      </form>
    </Notice>
  )
}
