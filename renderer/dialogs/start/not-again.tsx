import styles from './notice-list.module.css'

type NotAgainProps = { readonly label: string; readonly checked: boolean; readonly onChange: (checked: boolean) => void }

/** Lets the user hide a notice for good. It stands on the other side from the buttons that close the notice. */
export function NotAgain({ label, checked, onChange }: NotAgainProps) {
  return (
    <label className={styles.notAgain}>
      <input type="checkbox" checked={checked} onChange={({ target }) => onChange(target.checked)} />
      {label}
    </label>
  )
}
