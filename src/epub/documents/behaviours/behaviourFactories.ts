/*
 * Builds behaviour factories from plain functions: a test for elements and a function that creates
 * the behaviour. They differ in what matches and in whether the factory calls itself single-use.
 */
import { rootOf } from "../../../core/dom/documentMembers.ts";
import type { IElementBehaviour, IElementBehaviourFactory } from "./ElementBehaviourRegistry.ts";

type CreateBehaviour = (element: Element) => IElementBehaviour;

export function forElements(
	matches: (element: Element, localName: string) => boolean,
	createBehaviour: CreateBehaviour,
): IElementBehaviourFactory {
	return { createBehaviour, matchesElement: matches, isSingleUse: () => false };
}

export function forFirstElement(
	matches: (element: Element, localName: string) => boolean,
	createBehaviour: CreateBehaviour,
): IElementBehaviourFactory {
	return { createBehaviour, matchesElement: matches, isSingleUse: () => true };
}

export function forRootElement(createBehaviour: CreateBehaviour): IElementBehaviourFactory {
	return {
		createBehaviour,
		// Compares identity, so a nested element with the root's name doesn't match.
		matchesElement: (element, _localName, document) => element === rootOf(document),
		isSingleUse: () => true,
	};
}
