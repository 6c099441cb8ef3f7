#pragma once
// What the parts of the vector renderer share: points, transforms, and arrays that keep their memory between drawings.
#include <emmintrin.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <type_traits>

namespace drawing {

struct Point {
    double x, y;
};
inline Point operator+(Point a, Point b) {
    return {a.x + b.x, a.y + b.y};
}
inline Point operator-(Point a, Point b) {
    return {a.x - b.x, a.y - b.y};
}
inline Point operator*(Point a, double f) {
    return {a.x * f, a.y * f};
}
inline double Dot(Point a, Point b) {
    return a.x * b.x + a.y * b.y;
}
inline double Cross(Point a, Point b) {  // positive when b lies clockwise of a on the screen
    return a.x * b.y - a.y * b.x;
}
inline double Length(Point a) {
    return std::sqrt(Dot(a, a));
}

// x' = xx x + xy y + dx, y' = yx x + yy y + dy
struct Transform {
    double xx = 1, xy = 0, yx = 0, yy = 1, dx = 0, dy = 0;

    Point operator()(Point p) const { return {xx * p.x + xy * p.y + dx, yx * p.x + yy * p.y + dy}; }
    double Determinant() const { return xx * yy - xy * yx; }
    Transform Then(const Transform& t) const {
        return {t.xx * xx + t.xy * yx, t.xx * xy + t.xy * yy,        t.yx * xx + t.yy * yx,
                t.yx * xy + t.yy * yy, t.xx * dx + t.xy * dy + t.dx, t.yx * dx + t.yy * dy + t.dy};
    }
    // How many times larger lengths become, at most.
    double Stretch() const { return std::sqrt(std::fmax(xx * xx + yx * yx, xy * xy + yy * yy)); }
};

// An array that only ever grows its memory. Without memory it drops what is added and says so.
template <class T>
class Array {
    static_assert(std::is_trivially_copyable_v<T>);

public:
    Array() = default;
    Array(const Array&) = delete;
    Array& operator=(const Array&) = delete;
    ~Array() { std::free(items); }

    void Clear() { count = 0, complete = true; }
    void Add(const T& item) {
        if (count == capacity && !Reserve(count + 1)) return;
        items[count++] = item;
    }
    // Makes room for that many, whose contents are undefined. False without memory.
    bool Reserve(size_t wanted) {
        if (wanted <= capacity) return true;
        size_t larger = capacity * 2 > wanted ? capacity * 2 : wanted + 64;
        void* grown = std::realloc(static_cast<void*>(items), larger * sizeof(T));
        if (!grown) return complete = false;
        items = static_cast<T*>(grown);
        capacity = larger;
        return true;
    }
    // The same for an array that holds nothing but zeros.
    bool ReserveZeros(size_t wanted) {
        if (wanted <= capacity) return true;
        if (!Reserve(wanted)) return false;
        std::memset(static_cast<void*>(items), 0, capacity * sizeof(T));
        return true;
    }

    bool Complete() const { return complete; }
    size_t Count() const { return count; }
    T* Data() { return items; }
    const T* Data() const { return items; }
    T& operator[](size_t i) { return items[i]; }
    const T& operator[](size_t i) const { return items[i]; }
    T& Last() { return items[count - 1]; }
    const T& Last() const { return items[count - 1]; }

private:
    T* items = nullptr;
    size_t count = 0, capacity = 0;
    bool complete = true;
};

// The steps in which a circle is cut into lines that stay this close to it.
inline double ArcStep(double radius, double tolerance) {
    return radius > tolerance * 2 ? std::sqrt(8 * tolerance / radius) : 1;
}

}  // namespace drawing
