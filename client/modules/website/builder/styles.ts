/*
 * Describes the controls for styles and animations as data: each entry tells its kind, how its
 * value is read and how a new one is written. Small functions such as `measure` and `choice` bind
 * a control to one CSS property, and their reads and writes go through `useDpbElement`. The type
 * of an animation is different: it is kept in the classes of the element, while its duration and
 * delay are style properties again. To show an animation once more, its classes are taken away and
 * put back.
 */
import type { Control, ControlGroup, NumberControl, Option } from './controls'
import { useDpbEditor } from './editor'
import { useDpbElement } from './element'

/**
 * Taken once when the module is loaded, outside of any component, and shared by the controls
 * below. The values themselves are read anew at each call of a `get`.
 */
const { getStyleProp, getStylePropNumber, getStylePropString, updateStyleProp } = useDpbElement()

/** The units of a size. `auto` stands without a number. */
export const units = ['px', '%', 'em', 'rem', 'vw', 'vh', 'auto'] as const

/**
 * A size is read in two parts, number and unit, but written as the one value that the control
 * hands over. The first argument of `set` is not needed, because `updateStyleProp` is told only
 * the property and the value.
 */
const measure = (label: string, property: string): Control => ({
  kind: 'unit',
  label,
  get: () => ({ number: getStylePropNumber(property), unit: getStylePropString(property) }),
  set: (_, value) => updateStyleProp(property, value),
})
/**
 * The chosen value is written as it stands, so each option has to carry valid CSS, or an empty
 * string where the label says "Default".
 */
const choice = (label: string, property: string, options: Option[]): Control => ({
  kind: 'select',
  label,
  options,
  get: () => getStyleProp(property),
  set: (_, value) => updateStyleProp(property, value),
})
const color = (label: string, property: string): Control => ({
  kind: 'color',
  label,
  get: () => getStyleProp(property),
  set: (_, value) => updateStyleProp(property, value),
})

/** A row of buttons. The first one is a cross, which removes the value. */
const buttons = (
  label: string,
  property: string,
  options: [value: string, label: string, icon: string][],
  cross = 'no value',
): Control => ({
  kind: 'buttons',
  label,
  options: [
    { value: cross, label: 'None', icon: 'la-times' },
    options.map(([value, label, icon]) => ({ value, label, icon })),
  ].flat(),
  // A property without a value reads as empty. The cross then counts as the chosen button, so one
  // button of the row is marked in this case too.
  get: () => getStyleProp(property) || cross,
  // The value of the cross is only a mark and is not written; `null` is passed instead. For
  // `float` the mark is `none`, so an element that already has `float: none` shows the cross as
  // well.
  set: (_, value) => updateStyleProp(property, value === cross ? null : value),
})

/** For example "Inline block" for `inline-block`. */
const spoken = (value: string) => (value[0].toUpperCase() + value.slice(1)).replaceAll('-', ' ')
/**
 * The values have to be separated by exactly one space. Two in a row would give an empty value,
 * and `spoken` fails on that because it has no first letter. A list that is put together from
 * several strings therefore needs a space at each seam.
 */
const spokenOptions = (values: string) => values.split(' ').map(value => ({ value, label: spoken(value) }))
/**
 * The labels are the keys here: `{ 'Repeat X': 'repeat-x' }` becomes the label "Repeat X" with the
 * value `repeat-x`. The options keep the order in which they are written.
 */
const named = (options: Record<string, string>) => Object.entries(options).map(([label, value]) => ({ label, value }))

const sides = ['Top', 'Right', 'Bottom', 'Left']
/**
 * For `margin` it gives the controls of `margin-top`, `margin-right`, `margin-bottom` and
 * `margin-left`.
 */
const aroundIt = (property: string) => sides.map(side => measure(side, `${property}-${side.toLowerCase()}`))

/**
 * A name with spaces carries double quotes inside its value, so "Times New Roman" is written with
 * them and Arial without. The label stays free of quotes.
 */
const fonts = [
  ['Arial', 'Verdana', 'Tahoma', 'Trebuchet MS', 'Times New Roman'],
  ['Georgia', 'Garamond', 'Courier New', 'Brush Script MT'],
]
  .flat()
  .map(label => ({ label, value: label.includes(' ') ? `"${label}"` : label }))

/**
 * The closing quote has to be the same as the opening one, or both are missing: `url("a.jpg")` and
 * `url(a.jpg)` both give `a.jpg`, and `none` gives an empty string. Other values, such as a
 * gradient, come back unchanged. Encoded signs are not decoded; as `asUrl` leaves the percent sign
 * alone, an address with `%20` stays the same when it is read and written again.
 */
const withoutUrl = (value: string) => value.replace(/^url\((["']?)(.*)\1\)$/, '$2').replace(/^none$/, '')
/** Encodes quotes and other characters that would end the address too early. */
const asUrl = (address: string) =>
  address && `url('${address.replace(/['"()\\ ]/g, sign => `%${sign.charCodeAt(0).toString(16)}`)}')`

/** The editors of the tab "Styles". */
export const styleEditors: ControlGroup[] = [
  {
    title: 'Display',
    controls: [
      choice(
        'Display',
        'display',
        spokenOptions(
          'inline block contents flex grid inline-block inline-flex inline-grid inline-table list-item run-in table ' +
            'table-caption table-column-group table-header-group table-footer-group table-row-group table-column table-row none initial inherit',
        ),
      ),
      choice('Position', 'position', spokenOptions('static relative fixed absolute sticky')),
      ['Top', 'Left', 'Bottom', 'Right'].map(side => measure(side, side.toLowerCase())),
      buttons(
        'Float',
        'float',
        [
          ['left', 'Left', 'la-align-left'],
          ['right', 'Right', 'la-align-right'],
        ],
        'none',
      ),
      {
        kind: 'number',
        label: 'Opacity',
        slider: { min: 0, max: 1, step: 0.1 },
        min: 0,
        max: 1,
        get: () => getStylePropNumber('opacity'),
        // An emptied field gives an empty string and not the word "null" or "undefined". With `||`
        // instead of `??` the value 0, which is fully transparent, would be lost.
        set: (_, value) => updateStyleProp('opacity', String(value ?? '')),
      } as Control,
      color('Background', 'background-color'),
      color('Content Color', 'color'),
    ].flat(),
  },
  {
    title: 'Typography',
    controls: [
      choice('Font Family', 'font-family', [{ label: 'auto', value: 'unset' }, fonts].flat()),
      measure('Font Size', 'font-size'),
      choice(
        'Font weight',
        'font-weight',
        [
          ['Thin', 'Extra-Light', 'Light', 'Normal', 'Medium'],
          ['Semi Bold', 'Bold', 'Extra Bold', 'Ultra Bold'],
        ]
          .flat()
          .map((label, index) => ({ label, value: String((index + 1) * 100) })),
      ),
      buttons('Text align', 'text-align', [
        ['left', 'Left', 'la-align-left'],
        ['center', 'Center', 'la-align-center'],
        ['right', 'Right', 'la-align-right'],
        ['justify', 'Justify', 'la-align-justify'],
      ]),
      measure('Line height', 'line-height'),
      measure('Letter spacing', 'letter-spacing'),
      buttons('Text decoration', 'text-decoration-line', [
        ['underline', 'Underline', 'la-arrow-down'],
        ['overline', 'Overline', 'la-arrow-up'],
        ['line-through', 'Line through', 'la-strikethrough'],
        ['underline overline', 'Underline and overline', 'la-arrows-alt-v'],
      ]),
      color('Decoration Color', 'text-decoration-color'),
      choice(
        'Decoration style',
        'text-decoration-style',
        named({ Default: '', Solid: 'solid', Double: 'double', Dotted: 'dotted', Dashed: 'dashed', Wavy: 'wavy' }),
      ),
    ],
  },
  {
    title: 'Size',
    controls: ['Width', 'Height', 'Min Width', 'Min Height', 'Max Width', 'Max Height'].map(label =>
      measure(label, label.toLowerCase().replace(' ', '-')),
    ),
  },
  { title: 'Margin', controls: aroundIt('margin') },
  { title: 'Padding', controls: aroundIt('padding') },
  {
    title: 'Border',
    controls: [
      choice('Style', 'border-style', named({ Default: '', Solid: 'solid', Dotted: 'dotted', Dashed: 'dashed' })),
      measure('Width', 'border-width'),
      color('Color', 'border-color'),
    ],
  },
  {
    title: 'Border Radius',
    controls: ['Top Left', 'Top Right', 'Bottom Left', 'Bottom Right'].map(corner =>
      measure(corner, `border-${corner.toLowerCase().replace(' ', '-')}-radius`),
    ),
  },
  {
    title: 'Background Image',
    controls: [
      {
        kind: 'text',
        label: 'Image',
        file: true,
        // The field shows the bare address; the `url()` around it exists only in the style.
        get: () => withoutUrl(getStyleProp('background-image')),
        // An empty address stays an empty string and is not wrapped, so no `url('')` is written.
        set: (_, address) => updateStyleProp('background-image', asUrl(address)),
      },
      choice(
        'Repeat',
        'background-repeat',
        named({ Default: '', 'Repeat X': 'repeat-x', 'Repeat Y': 'repeat-y', 'No Repeat': 'no-repeat' }),
      ),
      choice('Size', 'background-size', named({ Default: '', Contain: 'contain', Cover: 'cover' })),
      choice('Position x', 'background-position-x', named({ Default: '', Left: '0%', Center: '50%', Right: '100%' })),
      choice('Position y', 'background-position-y', named({ Default: '', Top: '0%', Center: '50%', Bottom: '100%' })),
    ],
  },
]

/**
 * For times. Unlike the sizes it has one fixed unit, and it can be reset.
 */
const seconds = (label: string, property: string): NumberControl => ({
  kind: 'number',
  label,
  unit: 'Seconds',
  slider: { min: 1, max: 99, step: 0.1 },
  get: () => getStylePropNumber(property),
  // The unit is part of the value, so 1.5 is written as `1.5s`. CSS does not accept a time without
  // a unit, not even zero.
  set: (_, value) => updateStyleProp(property, `${value ?? ''}s`),
  // `null` is passed here as it is for the cross of the buttons, and not a time of zero.
  reset: () => updateStyleProp(property, null),
})

/**
 * The class names of Animate.css without their prefix, under the headings of the select. They are
 * case-sensitive and separated by single spaces; the strings that go on in a second line end in a
 * space, or two names would run together.
 */
const animations: Record<string, string> = {
  'Attention Seekers': 'bounce flash pulse rubberBand shakeX shakeY headShake swing tada wobble jello heartBeat',
  'Back entrances': 'backInDown backInLeft backInRight backInUp',
  'Back exits': 'backOutDown backOutLeft backOutRight backOutUp',
  'Bouncing entrances': 'bounceIn bounceInDown bounceInLeft bounceInRight bounceInUp',
  'Bouncing exits': 'bounceOut bounceOutDown bounceOutLeft bounceOutRight bounceOutUp',
  'Fading entrances':
    'fadeIn fadeInDown fadeInDownBig fadeInLeft fadeInLeftBig fadeInRight fadeInRightBig fadeInUp fadeInUpBig ' +
    'fadeInTopLeft fadeInTopRight fadeInBottomLeft fadeInBottomRight',
  'Fading exits':
    'fadeOut fadeOutDown fadeOutDownBig fadeOutLeft fadeOutLeftBig fadeOutRight fadeOutRightBig fadeOutUp fadeOutUpBig ' +
    'fadeOutTopLeft fadeOutTopRight fadeOutBottomRight fadeOutBottomLeft',
  Flippers: 'flip flipInX flipInY flipOutX flipOutY',
  Lightspeed: 'lightSpeedInRight lightSpeedInLeft lightSpeedOutRight lightSpeedOutLeft',
  'Rotating entrances': 'rotateIn rotateInDownLeft rotateInDownRight rotateInUpLeft rotateInUpRight',
  'Rotating exits': 'rotateOut rotateOutDownLeft rotateOutDownRight rotateOutUpLeft rotateOutUpRight',
  Specials: 'hinge jackInTheBox rollIn rollOut',
  'Zooming entrances': 'zoomIn zoomInDown zoomInLeft zoomInRight zoomInUp',
  'Zooming exits': 'zoomOut zoomOutDown zoomOutLeft zoomOutRight zoomOutUp',
  'Sliding entrances': 'slideInDown slideInLeft slideInRight slideInUp',
  'Sliding exits': 'slideOutDown slideOutLeft slideOutRight slideOutUp',
}
/**
 * The names of the groups in one set. By it `animationOf` tells the name of an animation from
 * other classes, among them `animated`, which is left of `animate__animated` without the prefix.
 */
const animationNames = new Set(Object.values(animations).join(' ').split(' '))

/**
 * `animate__animated` and `wow` belong to it although they name no animation, because they are
 * added and removed together with the name.
 */
const ofAnimation = (name: string) => name.includes('animate__') || name === 'wow'
/**
 * Returns a copy. The class list itself is live and would lose the names as soon as they are
 * removed.
 */
const animationClasses = ({ classList }: Element) => [...classList].filter(ofAnimation)
/**
 * Takes off the prefix and returns the first known name: `animate__animated animate__fadeIn wow`
 * gives `fadeIn`. Without a match it is an empty string, which is the value of "No Animations" in
 * the select.
 */
const animationOf = ({ classList }: Element) =>
  [...classList].map(name => name.replaceAll('animate__', '')).find(name => animationNames.has(name)) ?? ''

/** The editor of the tab "Advanced". */
export const animationEditor: Control[] = [
  {
    kind: 'select',
    label: 'Type',
    options: [
      { label: 'No Animations', value: '' },
      Object.entries(animations).map(([label, names]) => ({
        type: 'group' as const,
        key: label,
        label,
        children: names.split(' ').map(name => ({ label: name, value: name })),
      })),
    ].flat(),
    get: animationOf,
    // Works on the element that is passed in, unlike the style controls above.
    set(element, name) {
      // The old classes go first, so that two animations never add up. For "No Animations" the
      // name is empty and it ends with this step.
      element.classList.remove(...animationClasses(element))
      if (name) element.classList.add('animate__animated', `animate__${name}`, 'wow')
    },
  },
  seconds('Duration', 'animation-duration'),
  seconds('Delay', 'animation-delay'),
]

/**
 * An empty name counts as false, so `wow` or `animate__animated` alone do not make an element
 * animated.
 */
export const isAnimated = (element: Element) => Boolean(animationOf(element))

/**
 * Removes the animation for a moment, because it runs only when its classes are added. The page counts as unchanged.
 */
export const playAnimation = (element: Element) => {
  const { unobserved } = useDpbEditor()
  // Has to be read before the classes are removed, or there would be nothing to put back.
  const classes = animationClasses(element)
  unobserved(() => element.classList.remove(...classes))
  // The pause lets the browser notice that the classes are gone. If they came back at once, it
  // would see no difference and not start again. The callback runs after the first `unobserved`
  // has ended, so it needs a call of its own, or putting the classes back would count as a change.
  setTimeout(() => unobserved(() => element.classList.add(...classes)), 10)
}
