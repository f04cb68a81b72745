// The ribbon's tab for the selected objects. What it offers depends on their kind.
import type { App } from '../../app.ts'
import { big, column, opens, type RibbonGroup, type RibbonTab, small } from '../../frame/ribbon/items.ts'
import { ARRANGE } from '../../frame/ribbon/tabs.ts'
import { type Kind, kindOf } from './kinds.ts'

type ObjectTab = NonNullable<Kind['tab']>

export const SIZE: RibbonGroup = {
  label: 'Size',
  items: [{ t: 'objSize' }, column(small('objSize'), small('objFormat'), small('objDelete'))],
}
/** For kinds that can't be turned. */
export const ARRANGE_UPRIGHT: RibbonGroup = {
  label: 'Arrange',
  items: [ARRANGE.items[0]!, column(small('align', opens('alignMenu')), small('groupObj', opens('groupMenu')))],
}
export const ACCESSIBILITY: RibbonGroup = { label: 'Accessibility', items: [big('objAlt')] }

export const PICTURE_TAB: ObjectTab = {
  label: 'Picture Format',
  groups: [
    { label: 'Adjust', items: [big('cropPic'), big('changePic')] },
    {
      label: 'Picture Styles',
      items: [
        big('picStyles', opens('picStyles')),
        column(small('picBorder', opens('shapeOutline')), small('shapeEffects', opens('shapeEffects'))),
      ],
    },
    ACCESSIBILITY,
    ARRANGE,
    SIZE,
  ],
}

export const SHAPE_TAB: ObjectTab = {
  label: 'Shape Format',
  groups: [
    {
      label: 'Insert Shapes',
      items: [big('shapes', opens('shapesGallery')), column(small('editObjText'), small('textBox'))],
    },
    {
      label: 'Shape Styles',
      items: [
        big('fmtShapeStyles', opens('shapeStyles')),
        column(
          small('shapeFill', opens('shapeFill')),
          small('shapeOutline', opens('shapeOutline')),
          small('shapeEffects', opens('shapeEffects')),
        ),
      ],
    },
    {
      label: 'WordArt Styles',
      items: [
        big('fmtWordArt', opens('wordArtGallery')),
        column(small('textFill', opens('textFill')), small('textOptions', opens('textOptions'))),
      ],
    },
    ACCESSIBILITY,
    ARRANGE,
    SIZE,
  ],
}

/** The tab of the kind that all selected objects are of, or that of shapes. */
export function objectTab(app: App): ObjectTab {
  const [first, ...others] = app.selectedObjs()
  const kind = first && kindOf(first)
  return (others.every(o => kindOf(o) === kind) && kind?.tab) || SHAPE_TAB
}

export const tabs: readonly RibbonTab[] = [
  {
    id: 'shapeFormat',
    label: 'Shape Format',
    labelFn: app => app.objFormatLabel(),
    ctx: true,
    drawing: true,
    hidden: app => app.selectedObjs().length === 0,
    groups: app => objectTab(app).groups,
  },
]
