import { SaxesParser } from "saxes";
import { BROKEN, Rejected } from "../safeCopy.ts";

/** Names stand without their prefixes, which every program chooses for itself. */
export interface XmlElement {
  name: string;
  attributes: Record<string, string | undefined>;
  children: XmlElement[];
  text: string;
}

/** `take` sees each finished element, and keeps it out of the tree by returning true. No entity is ever expanded. */
export function parseXml(xml: string, take?: (element: XmlElement) => boolean): XmlElement {
  const top: XmlElement = { name: "", attributes: {}, children: [], text: "" };
  const open = [top];
  const parser = new SaxesParser();
  const addText = (text: string) => void ((open.at(-1) ?? top).text += text);
  parser.on("error", () => {
    throw new Rejected(BROKEN);
  });
  parser.on("opentag", (tag) => {
    const attributes: XmlElement["attributes"] = {};
    for (const name in tag.attributes) attributes[localName(name)] = tag.attributes[name];
    open.push({ name: localName(tag.name), attributes, children: [], text: "" });
  });
  parser.on("text", addText);
  parser.on("cdata", addText);
  parser.on("closetag", () => {
    const element = open.pop();
    if (element && !take?.(element)) open.at(-1)?.children.push(element);
  });
  parser.write(xml).close();
  return top.children[0] ?? top;
}

/** The first element along these names. */
export function child(element: XmlElement | undefined, ...path: string[]): XmlElement | undefined {
  return path.reduce((parent, name) => parent?.children.find((one) => one.name === name), element);
}

export function children(element: XmlElement | undefined, name: string): XmlElement[] {
  return element?.children.filter((one) => one.name === name) ?? [];
}

export function descendant(element: XmlElement, name: string): XmlElement | undefined {
  if (element.name === name) return element;
  for (const one of element.children) {
    const found = descendant(one, name);
    if (found) return found;
  }
  return undefined;
}

export function valueOf(element: XmlElement | undefined, ...path: string[]): string | undefined {
  return child(element, ...path)?.attributes.val;
}

/** A switch is on by its mere presence, unless its value says otherwise. */
export function isOn(element: XmlElement | undefined): boolean {
  return element !== undefined && !["0", "false", "off", "none"].includes(element.attributes.val ?? "");
}

export function isTrue(attribute: string | undefined): boolean {
  return attribute === "1" || attribute === "true";
}

/** A number of a stranger's file, held within what makes sense. */
export function numberIn(text: string | undefined, least: number, most: number): number | undefined {
  const value = Number.parseFloat(text ?? "");
  return Number.isNaN(value) ? undefined : Math.min(Math.max(value, least), most);
}

export function hexColour(text: string | undefined): string | undefined {
  return text && /^([\da-f]{2}){3,4}$/i.test(text) ? `#${text.slice(-6).toLowerCase()}` : undefined;
}

function localName(name: string): string {
  return name.slice(name.indexOf(":") + 1);
}
