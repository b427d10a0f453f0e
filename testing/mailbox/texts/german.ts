/*
 * Holds five German e-mail threads as material for a test mailbox, each built once when the module
 * loads. Every thread goes through talk, which takes the part of life, a key for the other person,
 * a subject and then the messages in the order they were written. The messages come from them and
 * me, and each thread opens with one from them. Square brackets with bars offer alternatives, and
 * {sender} stands for a name that isn't known here.
 */
import { me, talk, them } from './conversation';

/**
 * Where wording is a choice, the rest of the thread has to fit each alternative. The mushroom mail
 * offers Samstag or Sonntag, so the reply names no day, and the landlord's first mail suits both
 * the radiators and the smoke detectors. The amounts use German decimal commas, which is no
 * problem because only the bar separates choices: [84,20|112,65|37,90] is three amounts, not six.
 * A second argument to them is the name of an attachment.
 */
export const german = [
  talk(
    'private',
    'friendDe',
    '[Pilze!|Pilzsuche am Wochenende]',
    them(`Liebe Nora,

es hat drei Tage geregnet und jetzt scheint die Sonne, du weißt, was das heißt. Kommst du am [Samstag|Sonntag] mit in den Wald? Abfahrt um halb acht, Frühstück im Auto.

Bring den großen Korb mit. Letztes Mal hatten wir am Ende Maronen in den Jackentaschen.

Liebe Grüße
{sender}`),
    me(`Ich bin dabei! Den Korb habe ich schon vor die Tür gestellt.

Treffen wir uns an der Brücke? Dann musst du nicht durch die ganze Stadt.`),
    them(`Brücke, halb acht. Ich hupe nicht, ich winke.`),
  ),
  talk(
    'private',
    'friendDe',
    'Überraschungsfest für [Jörg|Käthe]',
    them(`Psst!

Am 14. wird gefeiert, und es weiß noch niemand außer uns beiden, dem Bäcker und leider auch meiner Mutter. Könntest du die Lichterkette mitbringen und vielleicht eine Schüssel von deinem Kartoffelsalat?

Treffpunkt ist um 18:30 Uhr hinten im Hof. Bitte leise!

{sender}`),
    me(`Lichterkette und Kartoffelsalat, versprochen. Und ich übe, leise zu sein.`),
  ),
  talk(
    'private',
    'friendDe',
    'Zugfahrt nach [Görlitz|Lübeck|Würzburg]',
    them(
      `Hallo Nora,

ich habe uns zwei Plätze im Ruhebereich reserviert, Wagen 7, Fenster und Gang. Abfahrt 9:04 Uhr, wir müssen nur einmal umsteigen und haben dafür großzügige sechs Minuten.

Die Fahrkarten hängen an. Ich nehme Brötchen mit, du die Zeitung?

Viele Grüße
{sender}`,
      'Fahrkarten für Samstag.pdf',
    ),
    me(`Sechs Minuten, das ist ja fast Urlaub. Zeitung und Äpfel kommen von mir.`),
  ),
  talk(
    'private',
    'landlord',
    '[Ablesung der Heizkörper|Wartung der Rauchmelder]',
    them(`Sehr geehrte Frau Lind,

am Dienstag, zwischen 8 und 12 Uhr, kommt unser Techniker ins Haus. Bitte sorgen Sie dafür, dass die Wohnung zugänglich ist und die Heizkörper frei stehen.

Sollten Sie verhindert sein, hinterlegen Sie den Schlüssel bitte bei Herrn Brandt im Erdgeschoss.

Mit freundlichen Grüßen
Jürgen Wößner`),
    me(`Sehr geehrter Herr Wößner,

ich bin bis 10 Uhr zu Hause, danach hat Herr Brandt den Schlüssel. Könnte sich der Techniker auch das Fenster im Flur ansehen? Es schließt seit dem Sturm nicht mehr ganz.

Mit freundlichen Grüßen
Nora Lind`),
    them(`Sehr geehrte Frau Lind,

das Fenster ist notiert. Vielen Dank für die Nachricht.

Mit freundlichen Grüßen
Jürgen Wößner`),
  ),
  talk(
    'private',
    'landlord',
    'Nebenkostenabrechnung',
    them(
      `Sehr geehrte Frau Lind,

anbei erhalten Sie die Abrechnung für das vergangene Jahr. Aus Ihren Vorauszahlungen ergibt sich ein Guthaben von [84,20|112,65|37,90] Euro, das wir mit der nächsten Miete verrechnen.

Mit freundlichen Grüßen
Jürgen Wößner`,
      'Nebenkostenabrechnung.pdf',
    ),
  ),
];
