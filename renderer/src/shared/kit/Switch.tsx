/**
 * Draws a checkbox with the switch role inside its own label. The caller owns the state: a click
 * only reports the wanted value, and `checked` decides what shows.
 */
interface SwitchProps {
  label: string
  title?: string
  checked: boolean
  disabled?: boolean
  onChange: (checked: boolean) => unknown
}

/** Takes effect at once, unlike a mark in a form. */
export function Switch({ label, title, checked, disabled, onChange }: SwitchProps) {
  return (
    <label className="switch" title={title}>
      <input
        className="switch__track"
        type="checkbox"
        role="switch"
        checked={checked}
        aria-checked={checked}
        disabled={disabled}
        onChange={({ currentTarget }) => onChange(currentTarget.checked)}
      />
      {label}
    </label>
  )
}
