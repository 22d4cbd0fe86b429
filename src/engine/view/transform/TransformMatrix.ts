export interface IPoint {
	x: number;
	y: number;
}

export interface IBox extends IPoint {
	width: number;
	height: number;
}

/** An immutable 2-D transform with the six numbers of the CSS function `matrix()`. */
export class TransformMatrix {
	static readonly identity = new TransformMatrix(1, 0, 0, 1, 0, 0);

	constructor(
		readonly a: number,
		readonly b: number,
		readonly c: number,
		readonly d: number,
		readonly e: number,
		readonly f: number,
	) {}

	/** Content scaled about its origin and then moved. */
	static of(scale: number, x: number, y: number): TransformMatrix {
		return new TransformMatrix(scale, 0, 0, scale, x, y);
	}

	equals(other: TransformMatrix): boolean {
		return (
			this.a === other.a &&
			this.b === other.b &&
			this.c === other.c &&
			this.d === other.d &&
			this.e === other.e &&
			this.f === other.f
		);
	}

	isIdentity(): boolean {
		return this.equals(TransformMatrix.identity);
	}

	/** A view can be scaled and moved, never mirrored or collapsed. */
	isValid(): boolean {
		return this.a > 0 && this.d > 0 && [this.a, this.d, this.e, this.f].every(Number.isFinite);
	}

	/** Moves in the coordinates of the untransformed content. */
	translate(x: number, y: number): TransformMatrix {
		const { x: e, y: f } = this.mapPoint({ x, y });
		return new TransformMatrix(this.a, this.b, this.c, this.d, e, f);
	}

	scale(factor: number): TransformMatrix {
		return new TransformMatrix(
			this.a * factor,
			this.b * factor,
			this.c * factor,
			this.d * factor,
			this.e,
			this.f,
		);
	}

	/** Scales and leaves one point of the content where it is on the screen. */
	scaleAbout(point: IPoint, factor: number): TransformMatrix {
		return this.translate(point.x, point.y).scale(factor).translate(-point.x, -point.y);
	}

	mapPoint({ x, y }: IPoint): IPoint {
		return { x: this.a * x + this.c * y + this.e, y: this.b * x + this.d * y + this.f };
	}

	/** The box between the images of the top left and the bottom right corner. */
	mapBox(box: IBox): IBox {
		const start = this.mapPoint(box);
		const end = this.mapPoint({ x: box.x + box.width, y: box.y + box.height });
		return { x: start.x, y: start.y, width: end.x - start.x, height: end.y - start.y };
	}

	inverse(): TransformMatrix {
		const { a, b, c, d, e, f } = this;
		const determinant = a * d - b * c;
		return new TransformMatrix(
			d / determinant,
			-b / determinant,
			-c / determinant,
			a / determinant,
			(c * f - d * e) / determinant,
			(b * e - a * f) / determinant,
		);
	}
}
