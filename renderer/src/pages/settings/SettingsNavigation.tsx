/**
 * Renders a labelled list of section buttons and reports the chosen id; the parent holds which one
 * is active.
 */
export interface SettingsNavigationItem<Id extends string = string> {
  id: Id
  label: string
}

interface SettingsNavigationProps<Id extends string> {
  label: string
  activeId: Id
  items: readonly SettingsNavigationItem<Id>[]
  onSelect: (id: Id) => void
}

export function SettingsNavigation<Id extends string>({
  label,
  activeId,
  items,
  onSelect,
}: SettingsNavigationProps<Id>) {
  // With `undefined` React leaves `aria-current` out, so just the active button carries it.
  return (
    <nav className="settings-navigation" aria-label={label}>
      {items.map((item) => (
        <button
          key={item.id}
          type="button"
          aria-current={item.id === activeId ? 'page' : undefined}
          onClick={() => onSelect(item.id)}
        >
          {item.label}
        </button>
      ))}
    </nav>
  )
}
