const untyped = ['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit']

/** Where a person types, rather than presses. */
export const isTextField = (element: unknown): element is HTMLInputElement | HTMLTextAreaElement =>
  (element instanceof HTMLInputElement && !untyped.includes(element.type)) || element instanceof HTMLTextAreaElement
