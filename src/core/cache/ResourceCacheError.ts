/*
 * Gives failures of the resource cache one fixed origin string, with either the type declared here
 * or one of the general error types.
 */
import { LumestraError, type LumestraErrorType } from "../errors/LumestraError.ts";

export const ResourceCacheErrorType = {
	RESOURCE_CACHE_HOST_DESTROYED: "RESOURCE_CACHE_HOST_DESTROYED",
} as const;
export type ResourceCacheErrorType = (typeof ResourceCacheErrorType)[keyof typeof ResourceCacheErrorType];

export class ResourceCacheError extends LumestraError {
	constructor(errorType: ResourceCacheErrorType | LumestraErrorType) {
		super("lumestra.core.io.resourcecache", errorType);
	}
}
