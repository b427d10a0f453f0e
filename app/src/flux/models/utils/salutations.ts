/** What people write after a greeting in place of a name: "Hi Grandma". */
export const commonlyCapitalizedSalutations: readonly string[] = `
  grandpa grandfather gramps grampa grandaddy grandad granda grandma grandmother grandson
  granddaughter grandchild grandchildren appa pop papa tata issi anna amma nana granny grandmom
  nan nanny memaw aunt uncle aunts uncles ma mom mother dad father pa bud buds kid kids niece
  sister brother brothers nephew nephews y'all yall yinz yinzers cousin cousins parents man men
  dude bro buddy women girl girls son sons guy guys lady ladies
  team everyone everybody colleague colleagues folks friends madam
`
  .trim()
  .split(/\s+/);

/** They are also a part of names: "Dear Sally". So they count only as the first word. */
export const wholeSalutations: readonly string[] = ['all', 'both', 'sir', 'sirs'];
