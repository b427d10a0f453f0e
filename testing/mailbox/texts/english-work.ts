/*
 * Supplies the mails of a working mailbox as templates: exchanges with colleagues, clients and two
 * suppliers about building sites, plans, deliveries and office life. Every entry is made by
 * `talk`, which pairs the life "work" and a circle with a subject and the lines that `them`, `me`
 * and `another` build, so the result is plain data with its choices and placeholders unresolved.
 * Names after a text become that line's attachments, and one that begins with "cid:" marks a
 * picture shown within the text. The order of the arguments is the order of the conversation.
 */
import { another, me, talk, them } from './conversation';

/**
 * Client mails sign with `{sender}` and are answered to `{first}`, whereas the nursery and paving
 * mails have one written-out name, so those circles must keep to that person. `{plant2}` has to
 * differ from `{plant}`: in the first talk `{plant}` has been removed, while `{plant2}` is still
 * counted, 14 in the list against 17 in the drawing. The call that moves names `{time}` in
 * subject, request and reply, which agree if all three get the same value. The invoice talk opens
 * with `me`, so the first line need not come from the other side. A file name may recur in a talk,
 * as the corrected planting plan does.
 */
export const englishWork = [
  talk(
    'work',
    'colleague',
    '{project}: planting plan [v2|v3]',
    them(
      `Hi Nora,

the new planting plan for {project} is attached. Changes since the last one:

1. The {plant} along the north wall is gone, the wall stays in the shade until noon.
2. Two more benches by the entrance, as the residents asked.
3. The path is now 1.80 m wide, so that two prams can pass.

Can you check the quantities before I send it to the client? I'd like it out by {day}.`,
      'Planting plan.pdf',
      'Quantities.csv',
    ),
    me(`Looks great, and the wider path is a good call.

Two things: we have 14 {plant2} in the list and 17 in the drawing. And the soil by the entrance is only 40 cm deep, let's keep the trees two metres further left.`),
    them(
      `Good catch, it's 17. I moved the trees, see attached.

If you're happy I'll send it this afternoon.`,
      'Planting plan.pdf',
    ),
    me(`Happy. Send it!`),
  ),
  talk(
    'work',
    'colleague',
    'Site visit on {day}',
    them(`Morning all,

we meet at {project} on {day} at {time}, at the gate on {street}. Please bring boots, the lower half is still under water after the rain.

I'll have the drawings and the long tape. Who brings the camera?`),
    me(`I bring the camera and the soil probe. Can someone give me a lift from the station?`),
    another(`I can, I'm passing there at half past. Look for the dirtiest car.`),
  ),
  talk(
    'work',
    'colleague',
    "Notes from today's meeting",
    them(`Hi everyone,

short notes from this morning, please shout if I got something wrong.

Decided:
- {project} starts in {month}, with the terrace first
- we keep the old {plant}, whatever it costs
- the drinking fountain moves next to the playground

To do:
- Nora: drainage sketch, by {day}
- Rafael: ask the council about the street lights
- Beth: find out who owns the strip behind the fence

Next meeting: same time next week.`),
    me(
      `Thanks, {first}. One correction: it's the fountain *and* the bin that move, otherwise the bin stands alone in the middle of the square.`,
    ),
    another(`Street lights: the council says yes to four, not six. I'm asking for five.`),
  ),
  talk(
    'work',
    'colleague',
    'Can you have a look at this drawing?',
    them(
      `Quick one: does this slope work for wheelchairs? It's 5.8 per cent over nine metres. I think we need a flat piece in the middle, but then we lose the {plant} bed.`,
      'Section B-B.pdf',
    ),
    me(
      `You need the flat piece. But turn the ramp by 90 degrees and it runs along the wall, then the bed can stay. Sketch on my desk, under the coffee.`,
    ),
    them(`That's so much better. And I've put the coffee somewhere safer.`),
  ),
  talk(
    'work',
    'colleague',
    '[Holiday|Time off] in {month}',
    them(`Hi Nora,

I'd like to take the first two weeks of {month} off. The tender for {project} will be out by then and Rafael has offered to look after the rest.

Does that work for you?`),
    me(
      `Of course, enjoy it! Please write down where the keys for the site hut are. Last year we climbed through the window.`,
    ),
  ),
  talk(
    'work',
    'colleague',
    'Lunch?',
    them(
      `The new place on {street} does {dish} on [Thursdays|Tuesdays]. [12:15|12:30|One o'clock]? Rafael is coming too.`,
    ),
    me(`Yes! Give me ten minutes, I'm still on the phone with the paving people.`),
  ),
  talk(
    'work',
    'colleague',
    'Printer',
    them(`To whom it may concern: the big plotter has eaten the {project} plans again. It stops when you open and close the left door, gently, and tell it that it's doing well.

A technician comes on {day}.`),
    another(`I told it. It printed half a tree.`),
    me(
      `Half a tree is more than I got. I'm taking my file to the copy shop on {street}, does anybody need something?`,
    ),
  ),
  talk(
    'work',
    'colleague',
    'Photos of the finished {project}',
    them(
      `Look at this! I was there at seven this morning, before the first dogs. The {plant} has taken well and somebody has already carved nothing at all into the benches.

Shall we put this one on the website?`,
      'cid:morning.png',
      'terrace.png',
      'benches.png',
    ),
    me(
      `Beautiful. Yes, this one, and please send it to the council too, they fought for those benches.`,
    ),
  ),
  talk(
    'work',
    'client',
    '{project}: questions from the residents',
    them(`Dear Nora,

we had 43 people at the evening event, more than for the bypass. Most of them like the design. Three questions came up again and again:

1. Will there be light on the path in winter?
2. Where do the dogs go?
3. Can the big {plant} stay?

Could you send me two or three sentences on each by {day}? I'd like to publish the answers next week.

Kind regards,
{sender}`),
    me(`Dear {first},

43 people, wonderful! Here are the answers:

1. Yes. Low lamps every twelve metres, switched off from midnight to five so that the bats have their peace.
2. There is a meadow of their own behind the hedge, with a fence and a bench for the humans.
3. It stays. We turned the whole square around it.

If it helps, I can come to the next event and bring the model.

Best wishes,
Nora`),
    them(`Dear Nora,

perfect, thank you. Please do bring the model, people love to point at things.

The next event is on {day} at seven, in the library.

{sender}`),
  ),
  talk(
    'work',
    'client',
    'Invoice for the second stage',
    me(
      `Dear {first},

the second stage at {project} is finished, and the inspection on {day} went well. Our invoice over {price} is attached.

Thank you for the good work together.

Kind regards,
Nora Lind`,
      'Invoice 20{number}.pdf',
    ),
    them(`Dear Nora,

thank you, I've passed it on to accounts. They pay on the 15th.

The residents have asked me to tell you that the new benches are "the right height". That is high praise here.

Regards,
{sender}`),
  ),
  talk(
    'work',
    'client',
    'A bench for the museum garden',
    them(`Dear Nora,

our friends' association has collected {price} for a bench in the museum garden. We'd love to have one that people actually sit on. Would your studio design it for us?

It should fit under the old {plant}, survive the salt in the air, and be ready for the opening in {month}.

Warm regards,
{sender}`),
    me(
      `Dear {first},

with pleasure! I walked past on my way home and sat in the grass for a while, which is research.

I'd suggest a long curve around the trunk, in larch, with room for eight people and one cello. A first sketch is attached.

Best,
Nora`,
      'Sketch bench.pdf',
    ),
    them(`The cello convinced the board. We love it!

Could it be a little lower at one end, for the children?`),
    me(`It can, and it looks better that way. I'll send the drawing on {day}.`),
  ),
  talk(
    'work',
    'nursery',
    'Trees for {month}',
    them(`Dear Nora,

the [field maples|lindens|wild cherries] you marked in spring are ready: 12 pieces, 4 x transplanted, girth 20-25 cm, with wire root ball. I can keep them for you until the end of {month}.

Price as agreed, {price} each plus carriage. The lorry needs 3.5 m clearance, please check the gate.

Regards, Gordon Hale`),
    me(`Dear Gordon,

great news. The gate is 3.8 m, I measured twice. Could you deliver on {day}, early? The crane is there until noon.

Best, Nora`),
    them(`{day}, 7 o'clock. The driver takes his coffee black.

Gordon`),
  ),
  talk(
    'work',
    'paving',
    'Delay: [granite setts|clinker paving]',
    them(`Dear Ms Lind,

I am sorry to tell you that your order for {project} will arrive a week late, on {day}. The quarry had to stop after the heavy rain.

I can offer you 40 square metres from our stock straight away, so that your team can start with the entrance. The colour is the same, the edges are a little rougher.

Kind regards,
Petra Novak`),
    me(`Dear Ms Novak,

thank you for telling us early. Yes, please send the 40 square metres, rough edges are fine at the entrance.

Kind regards,
Nora Lind`),
  ),
  talk(
    'work',
    'colleague',
    'Budget for {project}',
    them(
      `Hi Nora,

here's where we stand: {price} left, and the lamps are not ordered yet. If we take the simple railing instead of the curved one, we end up with a small reserve.

I know you love the curved one. Have a look at the table and tell me that I'm wrong.`,
      'Budget.csv',
    ),
    me(`You're not wrong, I'm just sad. Simple railing it is, but in that dark green, please.`),
    them(`Dark green costs the same. See, there is justice.`),
  ),
  talk(
    'work',
    'colleague',
    'Competition: [market square|old harbour|station park]',
    them(
      `Have you seen this? The brief fits us like a glove: old trees, difficult water, and a jury that planted its own garden. Deadline is at the end of {month}.

I'd do the first sketches if you take the text. Rafael says he can build the model in three evenings, which means ten.`,
      'Competition brief.pdf',
    ),
    me(`Read it on the train and missed my stop. We have to do this.

First meeting on {day}, {time}? I'll bring {dish}.`),
    another(`Ten evenings, fine. But then I want the lake to be real water.`),
    them(`{day} it is. No real water, though.`),
  ),
  talk(
    'work',
    'client',
    'Opening of {project}',
    them(`Dear all,

the mayor has time on {day} at {time}. There will be a ribbon, a short speech (he has promised) and a brass band (I could not prevent it).

Nora, would you say a few words about the trees? Two minutes are plenty.

{sender}`),
    me(
      `With pleasure. I'll keep it to two minutes and one joke. Will there be scissors this time?`,
    ),
    them(`Two pairs. I've learned from the library.`),
  ),
  talk(
    'work',
    'colleague',
    'New colleague from {month}',
    them(`Hi all,

good news: Samira Horvat starts with us on the first of {month}. She comes from water engineering, has built three ponds that still hold water, and doesn't mind sitting next to the plotter.

Who shows her {project} in the first week?`),
    me(`I will! And I'll take her to lunch on {street}, so that she knows why we stay here.`),
  ),
  talk(
    'work',
    'colleague',
    'Who has the key to the model cupboard?',
    them(
      `I need the 1:200 trees by {time}, and the cupboard is locked. It isn't on the hook, it isn't in the plant, and it isn't in the other plant.`,
    ),
    another(`Have you tried the hook *behind* the plant?`),
    me(
      `It's in my coat. I'm so sorry. I'm in {town}. There are more trees in the blue box under the table, they're only slightly chewed.`,
    ),
  ),
  talk(
    'work',
    'colleague',
    'Soil samples from {project}',
    them(
      `The results are back. Clay, clay, clay, and in sample 7 a button.

We should lift the beds by 30 cm, otherwise the {plant} will stand in water from {month} on. That's about 40 cubic metres more than planned.`,
      'Soil samples.pdf',
      'Samples.csv',
    ),
    me(`Then let's lift them, and take the earth from the pond: two problems, one digger. I'll tell the client.

Please keep the button.`),
  ),
  talk(
    'work',
    'client',
    'Thank you, and one more wish',
    them(`Dear {first},

{project} has been open for a month now, and I walk through it every morning, although it isn't on my way.

One wish: could we have a hook by the fountain, for bags? People put them on the ground, and the ducks have learned what is in them.

Kind regards,
{sender}`),
    me(`Dear {first},

that's the nicest complaint of the year. Two hooks are coming on {day}, at a height that ducks don't reach.

Best wishes,
Nora`),
  ),
  talk(
    'work',
    'client',
    'Can we move our call to {time}?',
    them(
      `Dear Nora, the council meeting runs late, they have reached item 4 of 19. Could we talk at {time} instead? Otherwise on {day}.`,
    ),
    me(`{time} is fine. Good luck with the other fifteen.`),
  ),
  talk(
    'work',
    'colleague',
    'Article about {project}',
    them(
      `We're in the paper! Page {number}, with a photo in which Rafael looks like a statesman.

They write that the square is "surprisingly quiet for something so well used". I'm having that printed on a mug.`,
      'Article.pdf',
    ),
    another(`Two mugs, please.`),
    me(`Three. And one for the gardener who waters it at six in the morning.`),
  ),
  talk(
    'work',
    'nursery',
    'Frost, please cover the {plant}',
    them(`Dear Nora,

minus six is announced for tomorrow night. Please put some fleece over the young {plant}, they are not used to it yet. Straw will do as well.

Gordon`),
    me(`Dear Gordon,

done, they look like ghosts now. Thank you for thinking of them!

Nora`),
  ),
  talk(
    'work',
    'paving',
    'Samples on their way',
    them(`Dear Ms Lind,

five samples left our yard today: two greys, two reds and the one we call "rainy Tuesday". They should reach you on {day}. Please look at them wet as well, that is when people see them.

Kind regards,
Petra Novak`),
    me(`Dear Ms Novak,

they are here, and we've poured coffee over all of them. "Rainy Tuesday" wins, dry and wet. 380 square metres for {project}, please.

Kind regards,
Nora Lind`),
  ),
];
