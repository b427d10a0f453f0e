/** Finds pieces of HTML where parsing the whole text would cost too much or change it. */
import { TRACKING_HOSTS } from '../config/service-addresses';
import { escapeRegExp } from '../flux/models/utils/text-patterns';

/** Groups: up to the address, the address, to the end of the tag, the content, the closing tag. */
export const linkTagRegex = () => /(<a.*?href\s*=\s*['"])(.*?)(['"].*?>)([\s\S]*?)(<\/a>)/gim;

/** Like `linkTagRegex`, without links that begin a message. */
export const urlLinkTagRegex = () =>
  /(<a.*?href\s*=\s*['"])((?!mailto).+?)(['"].*?>)([\s\S]*?)(<\/a>)/gim;

/** Pictures; the first group is their address. */
export const imageTagRegex = () => /<img\s+[^>]*src="([^"]*)"[^>]*>/g;

/** The signature in a draft; the first group is its id. */
export const quenbySignatureRegex = () =>
  /<signature id="([A-Za-z0-9\-/\\]+)">[\s\S]*<\/signature>/;

/** Quoted addresses that lead over our link tracking; the first group is where they lead in the end. */
export const trackedLinkRegex = () =>
  new RegExp(
    `['"]https://${escapeRegExp(TRACKING_HOSTS.production)}/link/.*?\\?.*?redirect=([^&"']*).*?['"]`,
    'g',
  );

/** Whether there is a style sheet at all, and where the first one begins. */
export const looseStyleTag = () => /<style/gim;

/** The tag with which the quoted message begins in a draft. */
export const nativeQuoteStartRegex = () => /<\w+[^>]*gmail_quote/i;
