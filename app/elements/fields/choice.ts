/** One of the values that a field offers. */
export interface Choice<Value extends string = string> {
  value: Value
  label: string
}
