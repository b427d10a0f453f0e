/*
 * Supplies the mails of a private mailbox as templates, one short exchange after another, with the
 * owner's relatives, friends, neighbours and a few tradespeople. The imported helpers `them`, `me`
 * and `another` turn a text and its file names into a line that knows who writes, and `talk` joins
 * such lines with a circle and a subject. Nothing is filled in here: choices such as
 * `[Dinner|Supper]` and placeholders such as `{day}` stay in subjects, texts and file names as
 * plain characters. The lines are in reading order, since replies refer to what was said before
 * them.
 */
import { another, me, talk, them } from './conversation';

/**
 * The braces have no dollar sign, so JavaScript leaves `{day}` alone; `${day}` would be evaluated
 * here instead. Line breaks inside the backticks belong to the mail, so indenting those lines
 * would put blanks into it. A placeholder that recurs in a talk has to mean one thing for the
 * replies to fit, which is why a second book is `{book2}`. Options must suit the fixed words
 * around them: "[five|six] of us" both fit the "six beds" offered earlier. `another` appears just
 * with friends and neighbours, circles where a second person can answer. A talk may be a single
 * mail, like the postcard.
 */
export const englishPrivate = [
  talk(
    'private',
    'mother',
    '[Your old school boxes|The boxes in the attic]',
    them(`Hi love,

We finally cleared the attic and there are three boxes with your name on them. One is all drawings, one is [letters|school books], and one rattles. I have not opened the one that rattles.

Can you take them when you come on {day}? Dad wants to put the {thing} up there and is already measuring.

Mum x`),
    me(`Oh no, the rattling one is the fossil collection. Please don't let Dad throw it out!

I'll bring the car on {day}, around {time}. Shall I pick up {dish} on the way or are you cooking?

N.`),
    them(`No need, there is soup. Bring an appetite and a strong back.

Mum x`),
  ),
  talk(
    'private',
    'mother',
    'Photos from [Sunday|the lake]',
    them(
      `Dad has learned how to send pictures from the new camera, so prepare yourself. This one is from the walk after lunch. The light was like that for perhaps two minutes.

Call me when you have a moment, nothing urgent. I want to ask you about the {plant} by the gate, it has gone [yellow|brown] on one side.

Mum x`,
      'cid:after-lunch.png',
    ),
    me(`What a picture! Tell Dad I want it printed for the hall.

About the {plant}: too much water, I'm almost sure. Leave it alone for two weeks, however sorry it looks.`),
  ),
  talk(
    'private',
    'brother',
    "[Dad's seventieth|The big birthday]",
    them(`Sis,

We need a plan for Dad's birthday before Mum makes one. My idea: we rent the boathouse for the Saturday, everybody brings one dish, and no speeches longer than three minutes. I asked, it is {price} for the day and they have tables for forty.

Are you in? I would put down the deposit this week.

Jonas`),
    me(`In! And I'll pay half of the deposit.

Can we please make a rule about slide shows too? Last time uncle Per needed an hour and a half to get from the harbour to the church.

I'll do the flowers and the tables. You do music, but nothing that needs a fog machine.`),
    them(`Booked. The fog machine stays in its box, under protest.

I've started a list of who brings what, see below. Aunt Birgit is down for herring, there was no stopping her.

- Mum: the cake, obviously
- Birgit: herring
- Theo: bread, two kinds
- You: salads
- Me: everything that goes on the grill`),
    me(`Perfect. I'll tell Mum that she knows nothing, and she will pretend.`),
  ),
  talk(
    'private',
    'brother',
    'Can I borrow the [trailer|roof box|big ladder]?',
    them(`Hey,

are you using it on {day}? I bought a {thing} from a man in {town} and it turns out that "compact" means something else to him.

I'd have it back by {time}, washed.`),
    me(`Take it. The key hangs behind the door, and the left light only works if you're nice to it.

And send me a picture of the {thing}.`),
  ),
  talk(
    'private',
    'aunt',
    'The recipe you asked for',
    them(`Dear Nora,

Here is the recipe for the cardamom buns, as my mother wrote it down. She never gave quantities for the flour, only "until it feels right", so I have weighed it for you: about 850 grams.

500 ml milk, lukewarm
50 g fresh yeast
150 g butter, soft
120 g sugar
3 teaspoons cardamom, freshly crushed, not from a jar!
a pinch of salt

Let the dough rest for an hour under a cloth and don't open the window. Bake them at 225 degrees until you can't wait any longer.

Much love,
Birgit`),
    me(`Dear Birgit,

thank you! I made them on {day} and they were gone before they had cooled. The children now ask for "Birgit buns".

Next time I'll crush more cardamom. You were right about the jar.

Love, Nora`),
  ),
  talk(
    'private',
    'friend',
    '[Dinner|Supper] on {day}?',
    them(`[Hi|Hey] {first},

we haven't seen you [in ages|since the flood in our kitchen]. Come for dinner on {day}? I'm making {dish}, and there's a bottle from {town} that wants to be opened before it gets ideas.

[Seven-ish|Around half past seven]?`),
    me(`Yes please! I'll bring dessert. Is it still no nuts for you?`),
    them(`Still no nuts. Anything with [plums|rhubarb|chocolate] makes you friends for life.`),
  ),
  talk(
    'private',
    'friend',
    'Walking weekend in {month}',
    them(`Hello walkers,

I looked at the map and at the weather of the last five years, and I think the second weekend in {month} is our best chance. The plan:

Friday: train to {town}, a short evening walk to the hostel (5 km)
Saturday: over the ridge, 19 km, one real climb, a pub at the end of it
Sunday: along the river and home

There are six beds. I need to know by {day}, the hostel only keeps them for a week.`),
    another(`I'm in, if "one real climb" means one. Last year we had four.`),
    me(
      `In! I'll bring the stove and the good coffee. And plasters, for those who bought new boots again.`,
    ),
    them(
      `That makes [five|six] of us. Booked and paid, you owe me {price} each, no hurry.

The train leaves at {time}. Tickets are attached. Whoever forgets the rain jacket carries the stove.`,
      'Tickets.pdf',
    ),
  ),
  talk(
    'private',
    'friend',
    'That book',
    them(`Finished "{book}" last night at two in the morning and now I need to talk to somebody about the ending. Did she know all along? I've read the last chapter again and I think she did.

Don't tell me if you're not there yet.`),
    me(`She knew from the letter on. Look at the scene at the station again: she never asks who sent it.

I cried on the bus, thank you very much. What's next?`),
    them(`You're right about the station. I'm an idiot.

Next: "{book2}". It's short, and nobody dies, as far as I know.`),
  ),
  talk(
    'private',
    'friend',
    'Moving day - can you help?',
    them(`Dear strong friends,

it's really happening: we get the keys on {day}. The van comes at {time}. We have boxes, blankets, a piano (sorry) and enough {dish} for everyone afterwards.

If you have a back that works, we'd love to borrow it for three hours. If you don't, we also need people who point and say "a bit more to the left".

The new address is {number} {street}, second floor. No lift. Sorry again.`),
    me(
      `I'll be there, with gloves and the trolley from work. Who's taking the heavy end of the piano?`,
    ),
    another(`I can do the morning. I'm excellent at pointing.`),
    them(`You are all wonderful. The piano man says he only needs two people and "calm".`),
  ),
  talk(
    'private',
    'friend',
    'Concert tickets for {day}',
    them(`[Hi|Hello] {first},

my sister can't go, so I have a spare ticket for the [quartet|choir|jazz trio] on {day}, row seven. Do you want it? My treat, you paid last time.

It starts at [half past seven|eight], so there'd be time for a plate of {dish} before.`),
    me(`I'd love to. Shall we meet at the side entrance, half an hour before?`),
  ),
  talk(
    'private',
    'friend',
    'Look who I met',
    them(
      `Guess what sat on our balcony this morning and refused to leave. The children have called it Gustav and are building a hotel.

How is the new [flat|job|bicycle]?`,
      'gustav.png',
    ),
    me(`Tell Gustav he can stay here when you go on holiday. I'll make him {dish}.`),
  ),
  talk(
    'private',
    'neighbour',
    '[Water off|No water] on {day} morning',
    them(`Dear neighbours,

the plumber comes on {day} to change the main valve in the cellar. The water will be off from [nine|half past nine|ten] for about two hours. Please fill a kettle and a bucket before.

He also asks that nobody parks in front of the side door.

Kind regards,
{sender}, ground floor`),
    me(`Dear {first},

thank you for organising this. I'll move the bicycles as well, so that he can get his tools through.

Nora (3rd floor)`),
  ),
  talk(
    'private',
    'neighbour',
    'Your parcel is with me',
    them(`Hello dear, the postman left a parcel for you here, a [long thin one|heavy one]. I'm in until [four|five], just ring twice, I had the radio on last time.

{sender}`),
    me(`Thank you, {first}! I'll come down after work. Can I bring you anything from the market?`),
    them(`Two lemons, if they look nice.`),
  ),
  talk(
    'private',
    'neighbour',
    'Summer party in the yard',
    them(`Dear all,

same procedure as every year: the yard, the long table, the first Saturday of {month}. I have the benches, the second floor has the lights, and the weather is somebody else's job.

Please write back what you bring, so that we don't end up with eleven potato salads again.

{sender}`),
    me(`I bring {dish} and the big parasol. And no potato salad.`),
    another(`Potato salad. It was the best of the eleven.`),
  ),
  talk(
    'private',
    'joiner',
    '[Shelves for the hall|Kitchen worktop|Window seat]: our offer',
    them(
      `Dear Ms Lind,

thank you for showing us your flat last week. Attached is our offer, in ash and alternatively in oak. The price includes delivery and fitting.

We could start in the second week of {month}. The work takes two days, and we clean up after ourselves.

Please let me know which wood you prefer.`,
      'Offer 2{number}.pdf',
    ),
    me(`Dear Mr Dvorak,

thank you, that looks good. We'd like the ash. One question: does the lowest board leave room for a 34 cm basket?

Kind regards,
Nora Lind`),
    them(`Dear Ms Lind,

ash is a good choice, it will get lighter by the window and nicer with the years.

The lowest board now sits at 36 cm. See you on {day} at {time}.`),
  ),
  talk(
    'private',
    'bicycles',
    'Your bicycle is ready',
    them(`Hello,

your bike is done: new chain, new brake pads, and the noise is gone. It was a [hairpin|pebble|acorn] in the mudguard, I kept it for you.

That's {price}. We're open until six today.`),
    me(`A mystery solved! I'll pick it up after work. Thank you, Lucy.`),
  ),
  talk(
    'private',
    'school',
    'Class trip to the [observatory|printing museum|bird island]',
    them(
      `Dear parents of 3b,

on {day} we are going to {town}. We meet at the school gate at 8:15 and will be back by half past three.

Please pack: a rain jacket, shoes that may get dirty, something to drink and lunch without glass. Sweets travel in my bag, not in the children's.

We still need two grown-ups who come along. The form for allergies is attached; please send it back by Friday.`,
      'Form for the class trip.pdf',
    ),
    me(
      `Dear Ms Forsberg,

Ida is looking forward to it and has already packed. I can come along, I have the day off.

The form is attached. No allergies, apart from early mornings.

Kind regards,
Nora Lind`,
      'Form Ida Lind.pdf',
    ),
    them(`Wonderful, thank you! You get the group with the fast walkers.`),
  ),
  talk(
    'private',
    'friend',
    'The {plant} you gave me',
    them(`It lives! After the winter I had given up on it, and this morning there were [three|five] new leaves. I watered it exactly as you said, which is to say hardly at all.

When do I put it into a bigger pot?`),
    me(
      `Bravo! Leave it until {month}, then one size bigger, not two. It likes to feel a bit squeezed.`,
    ),
  ),
  talk(
    'private',
    'friend',
    '[Allotment|Garden] rota',
    them(`Morning,

could you take the watering from {day} to the weekend? We're in {town} until Sunday night. The beans need it daily, the tomatoes every second day, and the pumpkins do what they want anyway.

Eat whatever is ripe. Really. Please. There are so many courgettes.`),
    me(`Of course. I'll bring a wheelbarrow for the courgettes.`),
    them(
      `You're an angel. The key is under the blue pot, the hose has a trick: turn it off at the tap, not at the nozzle, or you'll be wet.`,
    ),
    me(`Found out about the hose. All plants are well, and so am I, after a towel.`),
  ),
  talk(
    'private',
    'friend',
    'Thank you for [yesterday|the weekend|Saturday]',
    them(`Dear {first},

that was such a good evening. We walked home the long way and talked about your plans all along the canal. Do it! What can go wrong?

And I left my scarf on your chair, the grey one. It can stay until next time, then there has to be a next time.`),
    me(`The scarf is safe and says hello. Next time is {day}, if you like.`),
  ),
  talk(
    'private',
    'mother',
    'Did you get home all right?',
    them(`It was raining so hard when you left that Dad stood at the window until the bus came.

You forgot the {dish} in the fridge. We are taking care of it.

Mum x`),
    me(`Dry and safe! Next time I'll forget something that keeps.`),
  ),
  talk(
    'private',
    'mother',
    'The computer says no',
    them(`Love,

the computer wants to know whether I "trust this device". Which device? It is the computer. I said "later", and now it asks every morning, and your father says good morning to it.

Can you look at it on {day}?

Mum x`),
    me(
      `Say yes, it's your own tablet, it only wants to be friends. I'll look at the rest on {day}.`,
    ),
    them(
      `I said yes. Now it wants to know where we are. I told it that this is none of its business.`,
    ),
  ),
  talk(
    'private',
    'brother',
    'You have to see this house',
    them(
      `Not to buy! Well.

It's in {town}, it has a roof, mostly, and an orchard that nobody has cut for ten years. {price} a month. I've been there three times this week and the neighbour has started to offer me coffee.

Would you come and look at the trees? You'd know whether they can be saved.`,
      'orchard.png',
    ),
    me(`Trees can nearly always be saved. Brothers, I'm not so sure.

I can come on {day}. Don't sign anything before I've seen the cellar.`),
    them(`I haven't signed anything. I may have bought a ladder.`),
  ),
  talk(
    'private',
    'friend',
    'Choir: who sings what',
    them(
      `Dear altos, dear everyone else,

the notes for {month} are attached. We start with number 4, because it's the one that nobody can sing yet.

{day}, seven o'clock, in the harbour hall. It's heated, if somebody remembers to switch it on in the morning. {first}, could that be you?`,
      'Notes.pdf',
    ),
    me(
      `I'll switch it on before work. And I'll practise number 4 in the car, where nobody can complain.`,
    ),
  ),
  talk(
    'private',
    'friend',
    'Can you recommend a [dentist|plumber|piano teacher]?',
    them(
      `Ours has retired to {town} to breed [sheep|bees|canaries], and he deserves it. Whom do you go to? It should be somebody who explains things and isn't cross when you come too late.`,
    ),
    me(
      `Try the one on {street}, number {number}. She's patient, she has plants in the window that are actually alive, and she tells you the price before she starts.`,
    ),
    them(`Plants that are alive, sold. Thank you!`),
  ),
  talk(
    'private',
    'friend',
    'Postcard from {town}',
    them(
      `We're here, it's windy, and the hotel cat sleeps on our suitcase. Yesterday we walked all the way to the lighthouse, which was closed, and back, which was uphill in both directions.

You'd like it. Everything is slightly crooked.`,
      'cid:view-from-the-window.png',
    ),
  ),
  talk(
    'private',
    'friend',
    'Small question about your sofa',
    them(
      `Is it still for sale? And would it fit through a door that is 78 cm wide? Asking for a friend who is me.`,
    ),
    me(
      `It's still here, and it's 76 cm without the feet. For you {price} and a dinner. You'd need somebody to help carry.`,
    ),
    them(`Deal. Theo has a van and owes me for the thing with the {thing}. {day}, around {time}?`),
  ),
  talk(
    'private',
    'friend',
    'News!',
    them(`I wanted to tell you before it's official: I got the job! The one in {town}, with the view and the difficult questions.

I start in {month}. I haven't slept since {day}, partly from joy and partly because the neighbours have a new {thing}.

Let's celebrate. I'm buying.`),
    me(`YES! I'm so happy for you, and not surprised at all. They'd have been mad to take somebody else.

{day2} evening? I'll bring something with bubbles anyway.`),
  ),
  talk(
    'private',
    'friend',
    'Get well soon',
    them(
      `I heard you're in bed with tea and a temperature. Shall I come by with {dish}? I can leave it at the door and ring, like a friendly burglar.`,
    ),
    me(`You're a treasure. Yes please, and a newspaper. I've read all the labels in the bathroom.`),
  ),
  talk(
    'private',
    'aunt',
    'Family tree, branch {number}',
    them(
      `Dear Nora,

I have found great-grandfather's brother! He did not "go to sea", as we were always told. He opened a dance school in {town} and married twice, both times in {month}.

I attach what I have so far. Could you ask your mother whether the photograph with the accordion still exists?

Love,
Birgit`,
      'Family tree.pdf',
    ),
    me(`Dear Birgit,

a dance school! That explains Jonas at weddings.

The photograph hangs in Mum's hall, and the accordion is in the attic. I'll bring both when we meet for lunch on {day}.

Love, Nora`),
  ),
  talk(
    'private',
    'neighbour',
    'Did you hear that too?',
    them(`Dear {first},

there was a noise on the stairs last night at about half past two, like somebody rolling a cheese. Do you know anything about it?

Kind regards,
{sender}`),
    me(`Dear {first},

that was me, and it was a cheese. I came home from a wedding and won the raffle. I'm very sorry. Would you like a piece?

Nora`),
    them(`With pleasure. A large one, I was awake for an hour.`),
  ),
  talk(
    'private',
    'school',
    "Ida's lost tooth",
    them(`Dear Ms Lind,

Ida lost a tooth during maths. It is now in an envelope in her pencil case, the left pocket. She was very brave and is telling everybody that it happened at "seven times eight".

Kind regards,
Elin Forsberg`),
    me(`Dear Ms Forsberg,

thank you for the envelope, it arrived safely. At home it was already "nine times nine".

Kind regards,
Nora Lind`),
  ),
];
