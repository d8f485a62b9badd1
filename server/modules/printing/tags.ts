/** A placeholder in the form that the template editor writes. */
export const tag = (label: string, path: string, type = 'string', options = {}) =>
  `<span class="cctv tmce-ac-tag mceNonEditable" data-dtype="${type}" data-path="${path}" ` +
  `data-options="${btoa(encodeURIComponent(JSON.stringify(options)))}" readonly="">${label}</span>`
